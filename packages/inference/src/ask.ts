import type { LocalEndpoint } from '@velmora/core/types'
import type { Answer, AnswerListener } from './Answer.ts'
import { type AnthropicTarget, askAnthropic } from './anthropic/askAnthropic.ts'
import { askLocal, NO_THINKING, streamLocal } from './local/askLocal.ts'
import { toChat } from './local/chatMessages.ts'
import { listen } from './local/listen.ts'
import { thoughtsApart } from './local/thoughtsApart.ts'
import type { Question } from './Question.ts'

/** Where a question goes. */
export type ModelTarget = LocalTarget | ClaudeTarget

export interface LocalTarget extends LocalEndpoint {
  readonly kind: 'local'
}

export interface ClaudeTarget extends AnthropicTarget {
  readonly kind: 'anthropic'
}

/** What only models on this computer are told. */
export interface LocalManner {
  readonly temperature?: number
  readonly thinking?: boolean
}

/**
 * Asks any model. With a listener the answer also comes piece by piece; a model on this computer can call no tools then.
 */
export async function ask(
  target: ModelTarget,
  question: Question & LocalManner,
  signal?: AbortSignal,
  listener?: AnswerListener,
): Promise<Answer> {
  const { temperature, thinking, ...plain } = question
  if (target.kind === 'anthropic') return askAnthropic(target, plain, signal, listener)
  const { system, messages, tools = [], maxTokens } = plain
  const request = {
    messages: toChat(system, messages),
    max_tokens: maxTokens,
    temperature,
    ...(thinking === false && NO_THINKING),
  }
  for (let tries = 1; ; tries++) {
    const answer = listener
      ? await listen(thoughtsApart(streamLocal(target, request, signal)), listener)
      : await askLocal(target, { ...request, tools }, signal)
    if (tries === MOST_TRIES || !isNothing(answer)) return answer
  }
}

/** Small models sometimes end their answer before it begins. Each is drawn anew. */
const MOST_TRIES = 3

function isNothing({ text, reasoning, calls, stopReason }: Answer): boolean {
  return stopReason !== 'max_tokens' && calls.length === 0 && (text + reasoning).trim() === ''
}
