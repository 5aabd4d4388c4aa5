import { stripThinking } from '@velmora/core/types'
import {
  type AnswerEnd,
  type AnswerListener,
  askAnthropic,
  askLocal,
  listen,
  NO_THINKING,
  streamAnthropic,
  streamLocal,
  thoughtsApart,
} from '@velmora/inference'
import type {
  CodeModelTarget,
  CodeToolSpec,
  CodeTurn,
  Reply,
  ReplyOptions,
  ToolStep,
} from './conversation.ts'
import { anthropicConversation, openaiMessages } from './messages.ts'
import { withCallsInText } from './withCallsInText.ts'

/** Small models fall into loops without it. */
const REPEAT_GUARD = {
  repeat_penalty: 1.08,
  repeat_last_n: 256,
  dry_multiplier: 0.8,
  dry_base: 1.75,
  dry_allowed_length: 3,
}
const LOCAL_TOKENS = 4_096
const ANTHROPIC_TOKENS = 8_192
const ANTHROPIC_WINDOW = 200_000
/** Of a local model that doesn't say. */
const LOCAL_WINDOW = 4_096

/** How much a model can take in, and write in one answer, in tokens. */
export function roomOf(target: CodeModelTarget): { readonly window: number; readonly answer: number } {
  if (target.kind === 'anthropic') return { window: ANTHROPIC_WINDOW, answer: ANTHROPIC_TOKENS }
  const window = target.context ?? LOCAL_WINDOW
  return { window, answer: Math.min(LOCAL_TOKENS, Math.floor(window / 4)) }
}

/** Streams one reply, with the model's thoughts apart from its text. */
export async function streamReply(
  target: CodeModelTarget,
  system: string,
  turns: readonly CodeTurn[],
  listener: AnswerListener,
  signal: AbortSignal,
  { maxTokens, temperature = 0.3, thinking, earlierTools = [] }: ReplyOptions = {},
): Promise<Reply> {
  if (target.kind === 'anthropic') {
    const body = {
      max_tokens: maxTokens ?? ANTHROPIC_TOKENS,
      ...anthropicConversation(system, turns),
      // Without them, Anthropic refuses a conversation that holds their results.
      ...(turns.some(({ role }) => role === 'tool') && {
        tools: earlierTools.map(anthropicTool),
        tool_choice: { type: 'none' },
      }),
    }
    const answer = await listen(streamAnthropic(target, body, signal), listener)
    return { text: answer.text, ...endOf(answer) }
  }
  const body = {
    messages: openaiMessages(system, turns),
    max_tokens: maxTokens ?? LOCAL_TOKENS,
    temperature,
    ...(thinking === false && NO_THINKING),
    ...REPEAT_GUARD,
  }
  const answer = await listen(thoughtsApart(streamLocal(target, body, signal)), listener)
  return { text: stripThinking(answer.text, 'begun'), ...endOf(answer) }
}

/** Asks for one step, in which the model may call tools. */
export async function toolStep(
  target: CodeModelTarget,
  system: string,
  turns: readonly CodeTurn[],
  tools: readonly CodeToolSpec[],
  signal: AbortSignal,
): Promise<ToolStep> {
  if (target.kind === 'anthropic') {
    const body = {
      max_tokens: ANTHROPIC_TOKENS,
      ...anthropicConversation(system, turns),
      tools: tools.map(anthropicTool),
    }
    const { text, calls, reasoning, ...end } = await askAnthropic(target, body, signal)
    return { text, calls, reasoning, ...endOf(end) }
  }
  const body = {
    messages: openaiMessages(system, turns),
    tools: tools.map(spec => ({ type: 'function', function: spec })),
    tool_choice: 'auto',
    max_tokens: LOCAL_TOKENS,
    temperature: 0.2,
    ...NO_THINKING,
    ...REPEAT_GUARD,
  }
  const answer = await askLocal(target, body, signal)
  const { text, calls } = withCallsInText(stripThinking(answer.text, 'begun'), answer.calls)
  return { text, calls, reasoning: answer.reasoning, ...endOf(answer) }
}

function anthropicTool({ name, description, parameters }: CodeToolSpec): object {
  return { name, description, input_schema: parameters }
}

function endOf({ stopReason, usage }: AnswerEnd) {
  return {
    tokens: usage?.outputTokens || null,
    cut: stopReason === 'max_tokens',
    declined: stopReason === 'refusal',
  }
}
