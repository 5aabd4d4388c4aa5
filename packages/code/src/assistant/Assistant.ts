import { extname } from 'node:path/posix'
import type { AgreedPrograms } from '@velmora/git'
import { InvalidInput } from '@velmora/ground/validate'
import { exceedsContext } from '@velmora/inference'
import type { SaveHook } from '../files/SavedFile.ts'
import type { Workspace } from '../files/Workspace.ts'
import type { CodeModels } from '../models/CodeModels.ts'
import { roomOf, streamReply } from '../models/clients.ts'
import { CHARACTERS_PER_TOKEN } from '../models/conversation.ts'
import type { Plugins } from '../plugins/Plugins.ts'
import type { Runner } from '../run/Runner.ts'
import { type ChatContext, type CodeChatInput, type InlineEditInput, isBeforeCode } from '../types/index.ts'
import { agent } from './agent.ts'
import { AGENT_TOOLS } from './agentTools.ts'
import { askAbout } from './askAbout.ts'
import {
  NO_ANSWER,
  type OpenRequest,
  type OpenRequests,
  type Outcome,
  refuseUseless,
} from './OpenRequests.ts'
import { questionContext } from './questionContext.ts'
import { StagedBefore } from './StagedBefore.ts'
import { systemPrompt } from './systemPrompt.ts'
import type { Talk } from './Talk.ts'
import { Talks } from './Talks.ts'
import { ToolRunner } from './ToolRunner.ts'
import { uncommittedChanges } from './uncommittedChanges.ts'
import { type PatientModel, untilAnswered } from './untilAnswered.ts'

/** The part of what the model can take in that the project may fill. */
const CONTEXT_SHARE = 0.45
/** The part that the conversation may fill. */
const TALK_SHARE = 0.3
/** The part that one file may fill which the agent reads. */
const FILE_SHARE = 0.2
/** More of them than this many characters makes no better message. */
const MAX_CHANGES = 30_000

interface Collaborators {
  readonly requests: OpenRequests
  readonly models: Pick<CodeModels, 'present' | 'target'>
  readonly plugins: Pick<Plugins, 'aiRules'>
  readonly runner: Pick<Runner, 'collect'>
  readonly writes: AgreedPrograms['writes']
  /** Whether the agent may work now. Questions are answered at any time. */
  readonly mayAct: () => boolean
}

/** Answers about the project, works on it, and rewrites pieces of code. */
export class Assistant {
  readonly #with: Collaborators
  readonly #talks = new Talks()
  readonly staged = new StagedBefore()
  /** The plug-ins' commands that the agent's own changes set off. */
  readonly #hooks = new Set<SaveHook>()
  /** How often everything was stopped. */
  #stops = 0

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** Gives the request's id once the model runs. The request keeps to its project, whichever is opened meanwhile. */
  async chat(input: CodeChatInput, workspace: Workspace | undefined): Promise<string> {
    if (input.mode === 'agent' && !this.#with.mayAct())
      throw new InvalidInput('Automation is off. Turn it on, then send this again.')
    return this.#start(input.model, async (request, model) => {
      if (!workspace) throw new InvalidInput('Open a folder first.')
      const talk = this.#talks.goOn(input.messages, workspace.root)
      await this.#takeQuestion(talk, input.context, workspace, model.room)
      try {
        const system = systemPrompt(input.mode, await this.#with.plugins.aiRules())
        if (input.mode === 'ask') return await this.#ask(request, model, system, talk)
        const { known } = talk
        const { staged } = this
        const { autoRun = false } = input
        const formats = (hook: SaveHook) => void this.#follow(hook)
        const longest = Math.floor(model.room.window * CHARACTERS_PER_TOKEN * FILE_SHARE)
        const tools = new ToolRunner({
          ...this.#with,
          request,
          workspace,
          known,
          staged,
          formats,
          autoRun,
          longest,
        })
        return await agent(request, { model, system, talk, tools })
      } finally {
        // Whatever ended this answer, the next question finds what was done for it.
        talk.end(request.signal.aborted ? STOPPED : INTERRUPTED)
        this.#talks.keep(request.id, talk, workspace.root)
        const files = talk.known.whole
        if (files.length > 0) request.tell({ t: 'knows', files })
      }
    })
  }

  /** Gives the request's id; the pieces of the replacement follow. */
  inlineEdit(input: InlineEditInput): Promise<string> {
    return this.#start(input.model, async (request, model) => {
      const outcome = await this.#write(request, model, INLINE, inlineQuestion(input)).catch(error => {
        throw exceedsContext(error) ? new Error(TOO_MUCH_CODE, { cause: error }) : error
      })
      if (outcome.cut)
        throw new Error('The new code is too long for one answer, so its end is missing. Select less.')
      return outcome
    })
  }

  /** Gives the request's id; the pieces of a message for the uncommitted changes follow. */
  commitMessage(key: string, workspace: Workspace): Promise<string> {
    return this.#start(key, async (request, model) => {
      const room = Math.floor(model.room.window * CHARACTERS_PER_TOKEN * CONTEXT_SHARE)
      const changes = await uncommittedChanges(workspace, Math.min(room, MAX_CHANGES))
      return this.#write(request, model, COMMIT, changes)
    })
  }

  /** Has the model write one text, of which every piece is told. */
  async #write(
    { signal, tell }: OpenRequest,
    model: PatientModel,
    task: string,
    content: string,
  ): Promise<Outcome> {
    const rules = await this.#with.plugins.aiRules()
    const system = rules === '' ? task : `${task}\nProject rules:\n${rules}`
    const listener = { onText: (piece: string) => tell({ t: 'delta', content: piece }), onReasoning() {} }
    const options = { thinking: false, temperature: 0.2 }
    const reply = await model.ask(target =>
      streamReply(target, system, [{ role: 'user', content }], listener, signal, options),
    )
    refuseUseless(reply)
    const { tokens, cut } = reply
    return { tokens, steps: 1, ...(cut && { cut }) }
  }

  /** Ends every request with all that it started. */
  stop(): void {
    this.#stops++
    this.#with.requests.cancelAll()
    for (const hook of this.#hooks) void hook.stop()
  }

  /** A model may take minutes to start. When everything is stopped meanwhile, the request ends as it begins. */
  async #start(
    key: string,
    answer: (request: OpenRequest, model: PatientModel) => Promise<Outcome>,
  ): Promise<string> {
    const { requests, models } = this.#with
    const stops = this.#stops
    const target = await models.target(key)
    const chatId = requests.start(request =>
      answer(request, {
        room: roomOf(target),
        ask: question => untilAnswered(request, () => models.present(key), question),
      }),
    )
    if (this.#stops !== stops) requests.cancel(chatId)
    return chatId
  }

  /** Puts what the user sees before the last question, and makes room for the answer. */
  async #takeQuestion(
    talk: Talk,
    seen: ChatContext = {},
    workspace: Workspace,
    { window, answer }: PatientModel['room'],
  ): Promise<void> {
    const question = talk.turns.pop()
    talk.makeRoom(window * TALK_SHARE)
    const text = question?.content ?? ''
    const context = await questionContext(workspace, text, seen, talk, {
      budget: Math.floor(window * CHARACTERS_PER_TOKEN * CONTEXT_SHARE),
      answer: Math.floor(answer * CHARACTERS_PER_TOKEN),
    })
    talk.turns.push({ role: 'user', content: text, context })
  }

  async #ask(
    { signal, tell }: OpenRequest,
    model: PatientModel,
    system: string,
    talk: Talk,
  ): Promise<Outcome> {
    let written = ''
    const listener = {
      onText(content: string) {
        written += content
        tell({ t: 'delta', content })
      },
      onReasoning: (content: string) => tell({ t: 'reasoning', content }),
    }
    const options = { thinking: false, earlierTools: AGENT_TOOLS }
    const ask = askAbout(talk, model, system)
    try {
      const reply = await ask(target => {
        written = ''
        return streamReply(target, system, talk.turns, listener, signal, options)
      })
      refuseUseless(reply)
      if (reply.text === '') throw new Error(NO_ANSWER)
      return { tokens: reply.tokens, steps: 1, ...(reply.cut && { cut: true }) }
    } finally {
      if (written.trim() !== '') talk.turns.push({ role: 'assistant', content: written })
    }
  }

  async #follow(hook: SaveHook): Promise<void> {
    this.#hooks.add(hook)
    await hook.completion
    this.#hooks.delete(hook)
  }
}

const STOPPED = '(The user stopped me here.)'
const INTERRUPTED = '(I was interrupted here.)'

const INLINE = [
  'You rewrite a selected piece of code as the user instructs. Reply with ONLY the replacement code for the selection — no explanation, no code fences, nothing before or after.',
  'Keep the indentation of the original. If the selection is empty, reply with the code to insert at the cursor.',
].join('\n')

const TOO_MUCH_CODE =
  'This is more code than the model can read at once. Select less, or choose a model with more room.'

const COMMIT =
  'Write a clear, conventional commit message for these uncommitted changes. Reply with ONLY the message — no explanation, no code fences.'

const BLANK_LINE =
  'The selection is a blank line. Your code takes its place, so begin each line with the whole indentation that it needs there.'

const CODE_FOLLOWS =
  'The cursor is at the start of a line of code. Yours goes on lines of its own above that line. If it ends in a blank, such as "export ", it goes into that line, in front of the code.'

function inlineQuestion(input: InlineEditInput): string {
  const { path, selection, before, after, instruction } = input
  const isBlankLine = selection.trim() === '' && /(?:^|\n)$/.test(before) && /^\s*?(?:\n|$)/.test(after)
  const language = extname(path).slice(1) || 'text'
  return [
    `File ${path} (${language}).`,
    `Code before the selection:\n${before.slice(-4_000)}`,
    `<<<SELECTION\n${selection}\nSELECTION>>>`,
    `Code after the selection:\n${after.slice(0, 2_000)}`,
    ...(isBlankLine ? [BLANK_LINE] : []),
    ...(isBeforeCode(input) ? [CODE_FOLLOWS] : []),
    `Instruction: ${instruction}`,
  ].join('\n\n')
}
