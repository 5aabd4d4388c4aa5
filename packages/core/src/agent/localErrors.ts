import { causesOf, textIn } from '@velmora/ground'
import { isRecord, type JsonRecord } from '@velmora/ground/json'
import { asSentence } from './asSentence.ts'
import type { ErrorExplanation } from './contract.ts'

/** There is no server to ask. */
export class LocalModelNotRunning extends Error {
  override readonly name = 'LocalModelNotRunning'
}

/** The server refused, or its answer holds no message. */
export class LocalModelError extends Error {
  override readonly name = 'LocalModelError'
  readonly status: number

  constructor(status: number, message: string) {
    super(message)
    this.status = status
  }
}

/** The server is still at it when the time is up. */
export class LocalModelTooSlow extends Error {
  override readonly name = 'LocalModelTooSlow'

  constructor() {
    super('The local model took too long to answer.')
  }
}

export const NOT_RUNNING = 'The local model is not running. Start a model in Models, then resume.'

export const TOO_LONG =
  "This task no longer fits in the local model's context. Pick a model with more memory in Models, or start a shorter task."

const TOO_SLOW =
  'The local model took too long to answer. Resume to try again, or pick a faster model in Models.'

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
  if (error instanceof LocalModelNotRunning || isConnectionFailure(error)) return OFF
  if (error instanceof LocalModelTooSlow) return { pause: true, message: TOO_SLOW }
  if (!(error instanceof LocalModelError)) return undefined
  const { status, message } = error
  if (status === 401) return OFF
  if (status === 503)
    return {
      pause: true,
      message: 'The local model is still loading. Resume in a moment.',
      plain: 'The local model is still loading.',
      passes: 'model_loading',
    }
  if (status >= 500) {
    const next = 'Resume to try again, or pick another model in Models.'
    return { pause: true, message: `The local model could not answer: ${asSentence(message)} ${next}` }
  }
  return exceedsContext(status, message) ? { pause: true, message: TOO_LONG } : undefined
}

/** Whether a model's service refused a request because the model can't take in so much at once. */
export function exceedsContext(status: number, message: string): boolean {
  return status === 400 && CONTEXT_EXCEEDED.test(message)
}

/** The server's own words for a failure, as far as it has any. */
export function failureIn(answer: JsonRecord, text: string, status: number): string {
  const { error } = answer
  return (
    textIn(answer, 'error') ||
    (isRecord(error) ? textIn(error, 'message') : '') ||
    text.slice(0, 500) ||
    `The local model answered ${status}.`
  )
}

/** Whether the server could not be reached, or went away in the middle. */
export function isConnectionFailure(error: unknown): boolean {
  const codes = causesOf(error).map(cause => (isRecord(cause) ? textIn(cause, 'code') : ''))
  if (codes.some(code => CONNECTION_CODES.includes(code))) return true
  return error instanceof TypeError && error.message === 'fetch failed'
}

/** Whether the server could make no grammar of the tools' schemas. It says so before it reads the conversation. */
export function isSchemaRefusal(error: unknown): boolean {
  return error instanceof LocalModelError && error.status === 400 && SCHEMA_REFUSED.test(error.message)
}

const SCHEMA_REFUSED = /parse grammar|JSON schema/i

const CONNECTION_CODES = ['ECONNREFUSED', 'ECONNRESET', 'UND_ERR_SOCKET']
const CONTEXT_EXCEEDED = /context|n_ctx|exceeds|too long|too many tokens/i
