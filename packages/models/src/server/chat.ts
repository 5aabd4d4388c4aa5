import type { LocalEndpoint } from '@velmora/core/types'
import { messageOf } from '@velmora/ground'
import { ModelFailure, streamLocal } from '@velmora/inference'
import type { TokenUsage } from '../types/index.ts'
import { EngineError } from './EngineError.ts'

/** A question to a local model, with the conversation so far. */
export interface InferenceRequest {
  readonly messages: readonly { readonly role: 'system' | 'user' | 'assistant'; readonly content: string }[]
  readonly maxTokens?: number
  readonly temperature?: number
  readonly topP?: number
  readonly stop?: readonly string[]
  readonly seed?: number
}

/** One piece of an answer; the last one is always "done". */
export type ChatChunk =
  | { readonly type: 'delta'; readonly content?: string; readonly reasoning?: string }
  | { readonly type: 'done'; readonly finish: 'stop' | 'length'; readonly usage: TokenUsage | null }

/** Answers as other devices know it, with failures by their code. */
export async function* chat(
  endpoint: LocalEndpoint,
  request: InferenceRequest,
  signal?: AbortSignal,
): AsyncGenerator<ChatChunk> {
  const { messages, maxTokens, temperature, topP, stop, seed } = request
  const body = { messages, max_tokens: maxTokens, temperature, top_p: topP, stop, seed, mayRepeat: true }
  try {
    for await (const piece of streamLocal(endpoint, body, signal)) {
      if (piece.type === 'delta') yield piece
      else {
        const { stopReason, usage } = piece
        yield {
          type: 'done',
          finish: stopReason === 'max_tokens' ? 'length' : 'stop',
          usage: usage && { promptTokens: usage.inputTokens, completionTokens: usage.outputTokens },
        }
      }
    }
  } catch (error) {
    throw error instanceof ModelFailure ? engineError(error) : error
  }
}

function engineError(failure: ModelFailure): EngineError {
  const code = ['unreachable', 'refused', 'stopped'].includes(failure.kind) ? 'engine_failed' : 'bad_response'
  return new EngineError(code, wordsFor(failure), { cause: failure })
}

function wordsFor({ kind, reason, refusal, cause }: ModelFailure): string {
  switch (kind) {
    case 'unreachable':
      return `llama-server did not answer (${messageOf(cause)}).`
    case 'refused':
      return `llama-server answered ${refusal?.status}: ${refusal?.text.slice(0, 300)}`
    case 'stopped':
      return reason || 'llama-server reported an error.'
    default:
      return 'llama-server sent an unreadable stream event.'
  }
}
