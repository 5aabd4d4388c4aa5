import { DownloadError, type DownloadProgress } from '@velmora/download'
import { messageOf } from '@velmora/ground'
import { RuntimeError } from '../runtime/RuntimeError.ts'
import type { DownloadFailure } from '../types/index.ts'

/** Why a download failed, with what the user can do about it. */
export function describeFailure(error: unknown): DownloadFailure {
  if (error instanceof DownloadError) return ofDownload(error)
  if (error instanceof RuntimeError)
    return {
      code: `runtime_${error.code}`,
      message: error.message,
      retryable: error.code !== 'unsupported',
    }
  return { code: 'error', message: messageOf(error), retryable: true }
}

/** What a download waits for that goes on by itself. */
export function waitOf({ trouble }: DownloadProgress): DownloadFailure | null {
  if (!trouble) return null
  const { code, message } = trouble
  const reason = code === 'offline' ? 'This computer appears to be offline.' : message
  return { code, message: `${reason} The download goes on by itself.`, retryable: true }
}

function ofDownload({ code, message, retryable }: DownloadError): DownloadFailure {
  switch (code) {
    case 'insufficient_disk':
      return { code, message: `${message} Free some space, then retry.`, retryable: true }
    case 'integrity':
      return {
        code,
        message:
          'The downloaded file did not match its published SHA-256, so it was deleted and nothing was installed. Retry downloads it again.',
        retryable: true,
      }
    case 'refused':
      return { code, message, retryable: true }
    case 'offline':
      return {
        code,
        message: `${message} It goes on by itself when you are back online.`,
        retryable: true,
      }
    case 'network':
      return {
        code,
        message: `The download stopped: ${message} Retry continues where it left off.`,
        retryable: true,
      }
    default:
      return { code, message: code.startsWith('http_') ? message + hint(code) : message, retryable }
  }
}

function hint(code: string): string {
  const status = Number(code.slice('http_'.length))
  if (status === 404) return ' The file is no longer at its pinned address.'
  if (status === 429) return ' The server is limiting downloads; try again in a few minutes.'
  return status >= 500 ? ' The server had a problem; try again shortly.' : ''
}
