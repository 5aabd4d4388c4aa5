import { blockMessages, judgeFailure } from '@velmora/core'
import { stripThinking } from '@velmora/core/types'
import { networkTrouble } from '@velmora/ground'
import { ask, ModelFailure, type ModelTarget } from '@velmora/inference'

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
const OVERLOADED =
  'Anthropic can’t answer just now, since its service is overloaded or has a fault. Try again in a few minutes.'

/** A member's whole reply. Some models on this computer give it as a thought. */
export async function askModel(
  target: ModelTarget,
  { system, user, maxTokens }: Prompt,
  onText: TextListener,
  signal: AbortSignal,
): Promise<Reply> {
  let soFar = ''
  const messages = [blockMessages.userMessage(user)]
  const question = { system, messages, maxTokens, temperature: 0.6, thinking: false }
  const answer = await ask(target, question, signal, {
    onText(piece) {
      soFar += piece
      onText(soFar)
    },
    onReasoning: () => onText(soFar),
  }).catch(cause => {
    throw inOwnWords(cause, target)
  })
  if (answer.stopReason === 'refusal') throw new Error('It declined to answer this question.')
  const cut = answer.stopReason === 'max_tokens'
  // Thoughts without an end aren't always marked as such.
  const said = answer.gotNowhere ? '' : stripThinking(answer.text, 'unfinished')
  return { text: said || (target.kind === 'local' && !cut ? answer.reasoning.trim() : ''), cut }
}

/** A failed connection and a refusal, as the council tells them. */
function inOwnWords(cause: unknown, { kind: place }: ModelTarget): unknown {
  if (!(cause instanceof ModelFailure)) return cause
  const { kind, reason, refusal } = cause
  if (kind === 'unreachable') {
    const why = place === 'local' ? NOT_RUNNING : (networkTrouble(cause) ?? NOT_REACHED)
    return new Error(why, { cause })
  }
  // Its own words are no more than "Overloaded" then.
  const setback = place === 'anthropic' && judgeFailure(cause, {})
  if (setback && setback.next === 'wait' && setback.passes === 'overloaded')
    return new Error(OVERLOADED, { cause })
  if (!refusal) return cause
  const who = place === 'local' ? 'The model on this computer' : 'Anthropic'
  const words = (place === 'anthropic' && reason) || `${who} answered ${refusal.status}.`
  return new Error(words, { cause })
}
