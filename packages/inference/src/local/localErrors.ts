import { asSentence, type ErrorExplanation, type RoomTaken } from '@velmora/core'
import { numberIn, recordIn } from '@velmora/ground'
import { parseRecord } from '@velmora/ground/json'
import { ModelFailure } from '../ModelFailure.ts'

export const NOT_RUNNING = 'The local model is not running. Start a model in Models, then resume.'

export const TOO_LONG =
  "This task no longer fits in the local model's context. Pick a model with more memory in Models, or start a shorter task."

const TOO_SLOW = 'The local model took too long to answer.'
const GARBLED = "The local model wrote something that can't be read, several times in a row."

const OFF: ErrorExplanation = {
  pause: true,
  message: NOT_RUNNING,
  plain: 'The local model is not running. Start a model in Models.',
  passes: 'model_off',
}

/** Told in its place where more memory would do. */
export const LACKS_MEMORY: ErrorExplanation = {
  pause: true,
  message: 'There is too little free memory for so long a task. Close some programs, then resume.',
  plain: 'There is too little free memory for so long a task. Close some programs.',
  passes: 'model_loading',
}

/** Turns the failures that the user can mend into a pause. */
export function explainLocalError(error: unknown): ErrorExplanation | undefined {
  if (!(error instanceof ModelFailure)) return undefined
  const { kind, status = 0, reason } = error
  if (kind === 'off' || kind === 'unreachable' || status === 401) return OFF
  if (kind === 'slow') return tryAgain(TOO_SLOW, 'pick a faster model in Models')
  if (isUnreadable(error)) return tryAgain(GARBLED)
  if (status === 503)
    return {
      pause: true,
      message: 'The local model is still loading. Resume in a moment.',
      plain: 'The local model is still loading.',
      passes: 'model_loading',
    }
  if (exceedsContext(error)) return { pause: true, message: TOO_LONG }
  if (status >= 500) {
    return tryAgain(`The local model could not answer: ${asSentence(reason || error.message)}`)
  }
  return undefined
}

function tryAgain(why: string, or = 'pick another model in Models'): ErrorExplanation {
  return {
    pause: true,
    message: `${why} Resume to try again, or ${or}.`,
    plain: `${why} Try again, or ${or}.`,
  }
}

/** Whether a model refused a request because it can't take in so much at once, or had no room left to answer. */
export function exceedsContext(error: unknown): boolean {
  return (
    refusedWith(error, 400, CONTEXT_EXCEEDED) || refusedWith(error, 500, /^Context size has been exceeded/)
  )
}

/** The server's own count of a request that it refused as too long. */
export function roomTakenBy(error: unknown): RoomTaken | undefined {
  if (!(error instanceof ModelFailure)) return undefined
  const told = recordIn(parseRecord(error.refusal?.text ?? '') ?? {}, 'error')
  const [tokens, context] = [numberIn(told, 'n_prompt_tokens'), numberIn(told, 'n_ctx')]
  return tokens && context ? { tokens, context } : undefined
}

/** Whether the server could make no grammar of the tools' schemas. It says so before it reads the conversation. */
export function isSchemaRefusal(error: unknown): boolean {
  return refusedWith(error, 400, /parse grammar|JSON schema/i)
}

/** Some models only take conversations in which user and assistant take turns; calls and their results don't count. */
export function isTurnsRefusal(error: unknown): boolean {
  return refusedWith(error, 400, TURNS) || refusedWith(error, 500, TURNS)
}

/**
 * Whether another answer may come out better. A server tells in many ways that it can't read what its model wrote, and
 * what it refuses before that, it refuses at once.
 */
export function mayComeOutBetter(error: unknown): boolean {
  return isUnreadable(error) || (refusedWith(error, 500, /./) && !exceedsContext(error))
}

function isUnreadable(error: unknown): boolean {
  return error instanceof ModelFailure && (error.kind === 'unreadable' || refusedWith(error, 500, GARBLE))
}

function refusedWith(error: unknown, status: number, words: RegExp): boolean {
  if (!(error instanceof ModelFailure) || error.refusal?.status !== status) return false
  return words.test(error.reason || error.refusal.text)
}

const CONTEXT_EXCEEDED = /context|n_ctx|exceeds|too long|too many tokens/i
const TURNS = /roles must alternate/
const GARBLE = /grammar stack|does not match the expected|failed to parse input|invalid diff/i
