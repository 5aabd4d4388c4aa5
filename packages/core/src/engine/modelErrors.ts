import { causesOf, messageOf } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'

export type ModelErrorKind = 'auth' | 'rate_limit' | 'overloaded' | 'bad_request' | 'network' | 'other'

/** By HTTP status, or by the service's own name for a failure in the middle of an answer, which has no status. */
const KINDS = new Map<unknown, ModelErrorKind>([
  [401, 'auth'],
  [403, 'auth'],
  [429, 'rate_limit'],
  ['rate_limit_error', 'rate_limit'],
  [529, 'overloaded'],
  ['overloaded_error', 'overloaded'],
  ['api_error', 'overloaded'],
  [503, 'overloaded'],
  [502, 'overloaded'],
  [504, 'overloaded'],
  [400, 'bad_request'],
  [404, 'bad_request'],
  [413, 'bad_request'],
  [422, 'bad_request'],
])

const NETWORK_CODES = ['ECONNRESET', 'ETIMEDOUT', 'ENOTFOUND', 'ECONNREFUSED', 'EAI_AGAIN', 'UND_ERR_SOCKET']

/** The last one is all that Anthropic's library says of an answer that broke off. */
const NETWORK_WORDS = /fetch failed|connection error|network|(?:stream|request) ended without/i

export function classifyModelError(error: unknown): ModelErrorKind {
  const { status, type } = isRecord(error) ? error : {}
  const told = KINDS.get(status ?? type)
  return told ?? (causesOf(error).some(isNetworkFailure) ? 'network' : 'other')
}

/** Client libraries wrap what happened to the connection, some of them twice. */
function isNetworkFailure(cause: unknown): boolean {
  const { code, name } = isRecord(cause) ? cause : {}
  if (typeof code === 'string' && NETWORK_CODES.includes(code)) return true
  // Anthropic's library says of a connection that timed out no more than this.
  return name === 'APIConnectionTimeoutError' || NETWORK_WORDS.test(messageOf(cause))
}
