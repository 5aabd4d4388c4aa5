import { isRecord } from '../types/json.ts'
import { messageOf } from '../util/messageOf.ts'

export type ModelErrorKind = 'auth' | 'rate_limit' | 'overloaded' | 'bad_request' | 'network' | 'other'

const KIND_OF_STATUS: Readonly<Record<number, ModelErrorKind>> = {
  401: 'auth',
  403: 'auth',
  429: 'rate_limit',
  529: 'overloaded',
  503: 'overloaded',
  502: 'overloaded',
  504: 'overloaded',
  400: 'bad_request',
  404: 'bad_request',
  413: 'bad_request',
  422: 'bad_request',
}

const NETWORK_CODES = ['ECONNRESET', 'ETIMEDOUT', 'ENOTFOUND', 'ECONNREFUSED', 'EAI_AGAIN', 'UND_ERR_SOCKET']

const NETWORK_WORDS = /fetch failed|connection error|network/i

export function classifyModelError(error: unknown): ModelErrorKind {
  const { status, code, cause } = isRecord(error) ? error : {}
  const byStatus = typeof status === 'number' ? KIND_OF_STATUS[status] : undefined
  if (byStatus) return byStatus
  const codes = [code, isRecord(cause) ? cause.code : undefined]
  const isNetwork = codes.some(code => typeof code === 'string' && NETWORK_CODES.includes(code))
  return isNetwork || NETWORK_WORDS.test(messageOf(error)) ? 'network' : 'other'
}
