import { causesOf, messageOf, networkTrouble } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { asSentence } from '../agent/asSentence.ts'
import type { ModelProvider } from '../agent/contract.ts'
import type { PassingReason } from '../types/task.ts'
import type { TaskCause } from '../types/taskCause.ts'

/** What a task does after a model's failure, and what the user reads about it. */
export type ModelSetback =
  /** Paused until the reason has passed, which it does by itself. */
  | { readonly next: 'wait'; readonly passes: PassingReason; readonly cause: TaskCause }
  /** Paused until the user has mended something or wants to try again. */
  | { readonly next: 'ask_user'; readonly cause: TaskCause }
  /** Failed: this request can never work. */
  | { readonly next: 'give_up'; readonly cause: TaskCause }

const LABELS = { rate_limit: 'rate limited', overloaded: 'overloaded', network: 'unreachable' } as const

/** The provider's own explanation comes first. */
export function judgeFailure(error: unknown, model: Pick<ModelProvider, 'explainError'>): ModelSetback {
  const explained = model.explainError?.(error)
  if (explained) {
    const { message, plain, passes } = explained
    const cause = { kind: 'model', message, ...(plain && { plain }) } as const
    return passes ? { next: 'wait', passes, cause } : { next: 'ask_user', cause }
  }
  const kind = classifyModelError(error)
  const detail = messageOf(error)
  switch (kind) {
    case 'auth':
      return { next: 'wait', passes: 'model_off', cause: { kind: 'key_rejected' } }
    case 'bad_request':
      return { next: 'give_up', cause: { kind: 'request_refused', detail } }
    case 'other': {
      const cause = tryAgain(asSentence(`Model request failed: ${detail}`))
      return isServiceFault(error)
        ? { next: 'wait', passes: 'overloaded', cause }
        : { next: 'ask_user', cause }
    }
    default:
      return {
        next: 'wait',
        passes: kind,
        cause: tryAgain(networkTrouble(error) ?? `The model provider is ${LABELS[kind]} right now.`),
      }
  }
}

function tryAgain(plain: string): TaskCause {
  return { kind: 'model', message: `${plain} Resume to try again.`, plain }
}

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

function isServiceFault(error: unknown): boolean {
  return isRecord(error) && typeof error.status === 'number' && error.status >= 500
}

/** Client libraries wrap what happened to the connection, some of them twice. */
function isNetworkFailure(cause: unknown): boolean {
  const { code, name } = isRecord(cause) ? cause : {}
  if (typeof code === 'string' && NETWORK_CODES.includes(code)) return true
  // Anthropic's library says of a connection that timed out no more than this.
  return name === 'APIConnectionTimeoutError' || NETWORK_WORDS.test(messageOf(cause))
}
