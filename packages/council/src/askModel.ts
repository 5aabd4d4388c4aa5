import { type LocalEndpoint, stripThinking } from '@velmora/core/types'
import {
  type AnswerPiece,
  type AnthropicTarget,
  listen,
  ModelFailure,
  NO_THINKING,
  streamAnthropic,
  streamLocal,
} from '@velmora/inference'

export interface Prompt {
  readonly system: string
  readonly user: string
  readonly maxTokens: number
}

export interface Reply {
  readonly text: string
  /** It reached the longest length that was allowed. */
  readonly cut: boolean
}

/** Hears all that has come of an answer so far, also while the model only thinks. */
type TextListener = (text: string) => void

export const NOT_RUNNING = 'That model is no longer running on this computer. Start it again in Models.'
const NOT_REACHED = "Velmora couldn't reach Anthropic. Check your internet connection, then try again."

/** A model that only thought gives its thoughts. */
export async function askLocalModel(
  endpoint: LocalEndpoint,
  { system, user, maxTokens }: Prompt,
  onText: TextListener,
  signal: AbortSignal,
): Promise<Reply> {
  const messages = [
    { role: 'system', content: system },
    { role: 'user', content: user },
  ]
  const body = { messages, temperature: 0.6, max_tokens: maxTokens, ...NO_THINKING }
  const answer = await hear(streamLocal(endpoint, body, signal), onText, {
    lost: NOT_RUNNING,
    refused: ({ status }) => `The model on this computer answered ${status}.`,
  })
  const text = stripThinking(answer.text, 'unfinished') || answer.reasoning.trim()
  return { text, cut: answer.stopReason === 'max_tokens' }
}

export async function askClaude(
  target: AnthropicTarget,
  { system, user, maxTokens }: Prompt,
  onText: TextListener,
  signal: AbortSignal,
): Promise<Reply> {
  const body = { max_tokens: maxTokens, system, messages: [{ role: 'user', content: user }] }
  const answer = await hear(streamAnthropic(target, body, signal), onText, {
    lost: NOT_REACHED,
    refused: ({ reason, status }) => reason || `Anthropic answered ${status}.`,
  })
  if (answer.stopReason === 'refusal') throw new Error('It declined to answer this question.')
  return { text: stripThinking(answer.text, 'unfinished'), cut: answer.stopReason === 'max_tokens' }
}

interface Words {
  readonly lost: string
  readonly refused: (refusal: { readonly status: number; readonly reason: string }) => string
}

/** Tells a failed connection and a refusal in the council's own words. */
async function hear(pieces: AsyncIterable<AnswerPiece>, onText: TextListener, { lost, refused }: Words) {
  let text = ''
  try {
    return await listen(pieces, {
      onText(piece) {
        text += piece
        onText(text)
      },
      onReasoning: () => onText(text),
    })
  } catch (cause) {
    if (!(cause instanceof ModelFailure)) throw cause
    const { kind, reason, refusal } = cause
    if (kind === 'unreachable') throw new Error(lost, { cause })
    if (refusal) throw new Error(refused({ ...refusal, reason }), { cause })
    throw cause
  }
}
