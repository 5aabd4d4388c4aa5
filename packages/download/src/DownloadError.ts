import { causesOf, isRecord, messageOf, networkTrouble, textIn, UserError } from '@velmora/ground'

interface Details {
  /** Another attempt may succeed. */
  readonly retryable?: boolean
  /** How long the server asks to wait first. */
  readonly retryAfterMs?: number | undefined
}

/** A download that failed. Callers branch on `code`. */
export class DownloadError extends UserError {
  override readonly name = 'DownloadError'
  readonly code: string
  readonly retryable: boolean
  readonly retryAfterMs: number | undefined

  constructor(code: string, message: string, { retryable = false, retryAfterMs }: Details = {}) {
    super(message)
    this.code = code
    this.retryable = retryable
    this.retryAfterMs = retryAfterMs
  }
}

export function cancelled(): DownloadError {
  return new DownloadError('cancelled', 'The download was cancelled.')
}

/** A failure on the way, after which the download can go on where it stopped. */
export function interrupted(message: string): DownloadError {
  return new DownloadError('network', message, { retryable: true })
}

const OFFLINE_CODES = ['ENOTFOUND', 'EAI_AGAIN', 'ENETUNREACH', 'ENETDOWN', 'EHOSTUNREACH']

/** What a failure of the connection, or of writing the file, means for the user. */
export function networkError(error: unknown): DownloadError {
  if (error instanceof DownloadError) return error
  const code = causesOf(error)
    .map(cause => (isRecord(cause) ? textIn(cause, 'code') : ''))
    .findLast(text => text !== '')
  if (code && OFFLINE_CODES.includes(code))
    return new DownloadError(
      'offline',
      'This computer appears to be offline (the download server could not be reached).',
      { retryable: true },
    )
  const refused = networkTrouble(error)
  if (refused) return new DownloadError('refused', refused)
  if (code === 'ENOSPC') return new DownloadError('insufficient_disk', 'The disk is full.')
  return interrupted(`The connection failed (${code || messageOf(error) || 'network error'}).`)
}
