import { extname } from 'node:path/posix'
import { InvalidInput } from '@velmora/ground/validate'
import type { SaveHook } from '../files/SavedFile.ts'
import type { Workspace } from '../files/Workspace.ts'
import type { CodeModels } from '../models/CodeModels.ts'
import { streamReply } from '../models/clients.ts'
import {
  CHARACTERS_PER_TOKEN,
  type CodeModelTarget,
  type CodeTurn,
  tokensOf,
} from '../models/conversation.ts'
import type { Plugins } from '../plugins/Plugins.ts'
import type { Runner } from '../run/Runner.ts'
import type { ChatMessage, CodeChatInput, InlineEditInput } from '../types/index.ts'
import { agent } from './agent.ts'
import { contextBlock } from './contextBlock.ts'
import { Declined, type OpenRequest, type OpenRequests, type Outcome } from './OpenRequests.ts'
import { systemPrompt } from './systemPrompt.ts'
import { ToolRunner } from './ToolRunner.ts'

const ANTHROPIC_WINDOW = 200_000
/** Of a local model that doesn't say. */
const LOCAL_WINDOW = 4_096
/** The part of what the model can take in that the project may fill. */
const CONTEXT_SHARE = 0.45
/** The part that the conversation may fill. */
const TALK_SHARE = 0.3
/** The part that one file may fill which the agent reads. */
const FILE_SHARE = 0.2

interface Collaborators {
  readonly requests: OpenRequests
  readonly models: Pick<CodeModels, 'target'>
  readonly plugins: Pick<Plugins, 'aiRules'>
  readonly runner: Pick<Runner, 'collect'>
}

/** Answers about the project, works on it, and rewrites pieces of code. */
export class Assistant {
  readonly #with: Collaborators
  /** The plug-ins' commands that the agent's own changes set off. */
  readonly #hooks = new Set<SaveHook>()
  /** How often everything was stopped. */
  #stops = 0

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** Gives the request's id once the model runs. The request keeps to its project, whichever is opened meanwhile. */
  chat(input: CodeChatInput, workspace: Workspace | undefined): Promise<string> {
    const { plugins } = this.#with
    const { mode, context = {}, autoRun = false } = input
    return this.#start(input.model, async (request, target) => {
      if (!workspace) throw new InvalidInput('Open a folder first.')
      const window = target.kind === 'local' ? (target.context ?? LOCAL_WINDOW) : ANTHROPIC_WINDOW
      const budget = Math.floor(window * CHARACTERS_PER_TOKEN * CONTEXT_SHARE)
      const known = await contextBlock(workspace, context, budget)
      const system = systemPrompt(mode, await plugins.aiRules(), known)
      const turns = turnsOf(latest(input.messages, window * TALK_SHARE))
      if (mode === 'ask') return this.#ask(request, target, system, turns)
      const formats = (hook: SaveHook) => void this.#follow(hook)
      const longest = Math.floor(window * CHARACTERS_PER_TOKEN * FILE_SHARE)
      const tools = new ToolRunner({ ...this.#with, request, workspace, formats, autoRun, longest })
      await tools.know([...(context.activeFile ? [context.activeFile] : []), ...(context.files ?? [])])
      return agent(request, { target, window, system, turns, tools })
    })
  }

  /** Gives the request's id; the pieces of the replacement follow. */
  inlineEdit(input: InlineEditInput): Promise<string> {
    return this.#start(input.model, async ({ signal, tell }, target) => {
      const rules = await this.#with.plugins.aiRules()
      const system = rules === '' ? INLINE : `${INLINE}\nProject rules:\n${rules}`
      const { tokens, cut, declined } = await streamReply(
        target,
        system,
        [{ role: 'user', content: inlineQuestion(input) }],
        { onText: content => tell({ t: 'delta', content }), onReasoning() {} },
        signal,
        { thinking: false, temperature: 0.2 },
      )
      if (declined) throw new Declined()
      if (cut) throw new Error('The new code is too long for one answer, so its end is missing. Select less.')
      return { tokens, steps: 1 }
    })
  }

  /** Ends every request with all that it started. */
  stop(): void {
    this.#stops++
    this.#with.requests.cancelAll()
    for (const hook of this.#hooks) void hook.stop()
  }

  /** A model may take minutes to start. When everything is stopped meanwhile, the request ends as it begins. */
  async #start(
    model: string,
    answer: (request: OpenRequest, target: CodeModelTarget) => Promise<Outcome>,
  ): Promise<string> {
    const { requests, models } = this.#with
    const stops = this.#stops
    const target = await models.target(model)
    const chatId = requests.start(request => answer(request, target))
    if (this.#stops !== stops) requests.cancel(chatId)
    return chatId
  }

  async #ask(
    { signal, tell }: OpenRequest,
    target: CodeModelTarget,
    system: string,
    turns: readonly CodeTurn[],
  ): Promise<Outcome> {
    const listener = {
      onText: (content: string) => tell({ t: 'delta', content }),
      onReasoning: (content: string) => tell({ t: 'reasoning', content }),
    }
    const reply = await streamReply(target, system, turns, listener, signal, { thinking: false })
    if (reply.declined) throw new Declined()
    return { tokens: reply.tokens, steps: 1, ...(reply.cut && { cut: true }) }
  }

  async #follow(hook: SaveHook): Promise<void> {
    this.#hooks.add(hook)
    await hook.completion
    this.#hooks.delete(hook)
  }
}

/** As much of the conversation's end as fits, in tokens; its last question in any case. */
function latest(messages: readonly ChatMessage[], room: number): readonly ChatMessage[] {
  let left = room
  const dropped = messages.findLastIndex(({ content }, index) => {
    left -= tokensOf(content)
    return left < 0 && index < messages.length - 1
  })
  return messages.slice(dropped + 1)
}

/**
 * The conversation as every model takes it: it begins with the user, whose turns alternate with the model's. After a
 * failed answer they don't, and many models refuse that.
 */
function turnsOf(messages: readonly ChatMessage[]): readonly CodeTurn[] {
  const turns: ChatMessage[] = []
  for (const { role, content } of messages) {
    const last = turns.at(-1)
    if (content === '' || (!last && role === 'assistant')) continue
    if (last?.role === role) turns[turns.length - 1] = { role, content: `${last.content}\n\n${content}` }
    else turns.push({ role, content })
  }
  return turns
}

const INLINE = [
  'You rewrite a selected piece of code as the user instructs. Reply with ONLY the replacement code for the selection — no explanation, no code fences, nothing before or after.',
  'Keep the indentation of the original. If the selection is empty, reply with the code to insert at the cursor.',
].join('\n')

function inlineQuestion({ path, selection, before, after, instruction }: InlineEditInput): string {
  const language = extname(path).slice(1) || 'text'
  return [
    `File ${path} (${language}).`,
    `Code before the selection:\n${before.slice(-4_000)}`,
    `<<<SELECTION\n${selection}\nSELECTION>>>`,
    `Code after the selection:\n${after.slice(0, 2_000)}`,
    `Instruction: ${instruction}`,
  ].join('\n\n')
}
