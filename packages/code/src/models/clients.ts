import {
  type Answer,
  type AnswerListener,
  ask as askModel,
  type ModelTarget,
  type Question,
} from '@velmora/inference'
import type { CodeToolSpec, CodeTurn, Reply, ReplyOptions, ToolStep } from './conversation.ts'
import { hiddenSecrets } from './HiddenSecrets.ts'
import { messagesOf } from './messages.ts'

const LOCAL_TOKENS = 4_096
const ANTHROPIC_TOKENS = 8_192
const ANTHROPIC_WINDOW = 200_000
/** Of a local model that doesn't say. */
const LOCAL_WINDOW = 4_096

/** How much a model can take in, and write in one answer, in tokens. */
export function roomOf(target: ModelTarget): { readonly window: number; readonly answer: number } {
  if (target.kind === 'anthropic') return { window: ANTHROPIC_WINDOW, answer: ANTHROPIC_TOKENS }
  const window = target.context ?? LOCAL_WINDOW
  return { window, answer: Math.min(LOCAL_TOKENS, Math.floor(window / 4)) }
}

/** Streams one reply, with the model's thoughts apart from its text. */
export async function streamReply(
  target: ModelTarget,
  system: string,
  turns: readonly CodeTurn[],
  listener: AnswerListener,
  signal: AbortSignal,
  { maxTokens = longestOf(target), temperature = 0.3, thinking = true, earlierTools = [] }: ReplyOptions = {},
): Promise<Reply> {
  const question = {
    ...conversation(system, turns),
    maxTokens,
    temperature,
    thinking,
    // Without them, Anthropic refuses a conversation that holds their results.
    ...(turns.some(({ role }) => role === 'tool') && { tools: earlierTools.map(toolOf), mayCall: false }),
  }
  const text = hiddenSecrets.revealing(listener.onText)
  const asked = askModel(target, question, signal, { ...listener, onText: text.take })
  return replyOf(await asked.finally(text.end))
}

/** Asks for one step, in which the model may call tools. */
export async function toolStep(
  target: ModelTarget,
  system: string,
  turns: readonly CodeTurn[],
  tools: readonly CodeToolSpec[],
  signal: AbortSignal,
): Promise<ToolStep> {
  const question = {
    ...conversation(system, turns),
    tools: tools.map(toolOf),
    maxTokens: longestOf(target),
    temperature: 0.2,
    thinking: false,
  }
  const answer = await askModel(target, question, signal)
  return { ...replyOf(answer), calls: answer.calls, reasoning: answer.reasoning }
}

function longestOf({ kind }: ModelTarget): number {
  return kind === 'anthropic' ? ANTHROPIC_TOKENS : LOCAL_TOKENS
}

function conversation(system: string, turns: readonly CodeTurn[]): Omit<Question, 'maxTokens'> {
  return { system, messages: messagesOf(turns), goesOn: true }
}

function toolOf({ parameters, ...tool }: CodeToolSpec) {
  return { ...tool, inputSchema: parameters }
}

function replyOf({ text, stopReason, usage, gotNowhere, roomTaken }: Answer): Reply {
  return {
    text: hiddenSecrets.reveal(text),
    tokens: usage?.outputTokens || null,
    cut: stopReason === 'max_tokens',
    declined: stopReason === 'refusal',
    gotNowhere,
    roomTaken,
  }
}
