import { causesOf, textIn } from '@velmora/ground'
import { isRecord, type JsonRecord } from '@velmora/ground/json'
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

export const NOT_RUNNING = 'The local model is not running. Start a model in Models, then resume.'

export const TOO_LONG =
  "This task no longer fits in the local model's context. Pick a model with more memory in Models, or start a shorter task."

/** Turns the failures that the user can mend into a pause. */
export function explainLocalError(error: unknown): ErrorExplanation | undefined {
  const message = explanationOf(error)
  return message ? { pause: true, message } : undefined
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

function explanationOf(error: unknown): string | undefined {
  if (error instanceof LocalModelNotRunning) return NOT_RUNNING
  if (error instanceof LocalModelError) {
    if (error.status === 400 && CONTEXT_EXCEEDED.test(error.message)) return TOO_LONG
    if (error.status === 503) return 'The local model is still loading. Resume in a moment.'
    return error.status === 401 ? NOT_RUNNING : undefined
  }
  return isConnectionFailure(error) ? NOT_RUNNING : undefined
}
