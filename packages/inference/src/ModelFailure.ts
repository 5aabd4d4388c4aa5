import { causesOf, messageOf, networkTrouble, textIn } from '@velmora/ground'
import { isRecord, parseRecord } from '@velmora/ground/json'

interface Details {
  /** The service's own words; empty when it gave none in the form of its errors. */
  readonly reason?: string
  readonly refusal?: { readonly status: number; readonly text: string }
  /** The service's own name for what ended an answer that had begun. */
  readonly type?: string
  readonly cause?: unknown
}

/** Why a model gave no answer, or not all of it. `kind` is for those who tell the user in words of their own. */
export class ModelFailure extends Error {
  override readonly name = 'ModelFailure'
  /**
   * "unreachable" also when the connection broke in the middle, "stopped" when the service itself gave up, "slow" when
   * it has hung, and "off" when there is nobody to ask.
   */
  readonly kind: 'off' | 'unreachable' | 'refused' | 'stopped' | 'unreadable' | 'slow'
  readonly reason: string
  readonly refusal: Details['refusal']
  readonly type: Details['type']

  constructor(kind: ModelFailure['kind'], message: string, details: Details = {}) {
    const { reason = '', refusal, type, cause } = details
    super(message, { cause })
    this.kind = kind
    this.reason = reason
    this.refusal = refusal
    this.type = type
  }

  /** Where whoever judges failures looks for it, as in those of the services' own libraries. */
  get status(): number | undefined {
    return this.refusal?.status
  }
}

/** As much of a service's words as anybody reads. */
const LONGEST = 400

/** What a service says when it refuses. */
export function refused(who: string, status: number, text: string): ModelFailure {
  const answer = parseRecord(text)
  const reason = answer ? failureIn(answer).slice(0, LONGEST) : ''
  const detail = answer ? reason : text.slice(0, LONGEST)
  const message = `${who} answered ${status}${detail && `: ${detail}`}`
  return new ModelFailure('refused', message, { reason, refusal: { status, text: text.slice(0, LONGEST) } })
}

/** A connection that failed. One that the caller ended fails with the caller's own reason. */
export function lost(who: string, cause: unknown, signal: AbortSignal | undefined): never {
  if (signal?.aborted) throw signal.reason
  const message = `${who} could not be reached: ${networkTrouble(cause) ?? messageOf(causesOf(cause).at(-1))}`
  throw new ModelFailure('unreachable', message, { cause })
}

export function unreadable(who: string): never {
  throw new ModelFailure('unreadable', `${who} sent an answer that can't be read. Try again.`)
}

/** The words for a failure in an answer or in an event of a stream; empty without any. */
export function failureIn(answer: Readonly<Record<string, unknown>>): string {
  const { error } = answer
  return isRecord(error) ? textIn(error, 'message') : textIn(answer, 'error')
}
