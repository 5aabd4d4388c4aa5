import { isLoopback } from '@velmora/ground'
import { DownloadError } from './DownloadError.ts'

/** As much of a `Response` as a download needs. */
export interface DownloadResponse {
  readonly status: number
  /** By their names in lower case. */
  readonly headers: { get(name: string): string | null }
  readonly body: (AsyncIterable<Uint8Array> & { cancel(): Promise<unknown> }) | null
}

/** As much of `fetch`. */
export type DownloadFetch = (
  url: string,
  init: {
    readonly headers: Record<string, string>
    readonly redirect: 'manual'
    readonly signal: AbortSignal
  },
) => Promise<DownloadResponse>

interface FileRequest {
  readonly url: string
  readonly headers: Record<string, string>
  readonly signal: AbortSignal
  readonly fetch: DownloadFetch
}

const MAX_REQUESTS = 10

/** Asks for a file wherever it was moved to, as long as the way there is safe. */
export async function requestFile({ url, headers, signal, fetch }: FileRequest): Promise<DownloadResponse> {
  let address = url
  for (let request = 0; request < MAX_REQUESTS; request++) {
    const response = await fetch(address, { headers, redirect: 'manual', signal })
    const location = response.headers.get('location')
    if (response.status < 300 || response.status > 399 || !location) return response
    await response.body?.cancel()
    address = new URL(location, address).href
    checkDownloadUrl(address)
  }
  throw new DownloadError('network', 'Too many redirects.')
}

/** Only encrypted connections, or none that leaves this computer. */
export function checkDownloadUrl(text: string): void {
  if (!URL.canParse(text)) throw new DownloadError('insecure_url', `Not a URL: ${text}`)
  const { protocol, hostname, host } = new URL(text)
  if (protocol === 'https:' || (protocol === 'http:' && isLoopback(hostname))) return
  throw new DownloadError('insecure_url', `Downloads must use https:// (${protocol}//${host}).`)
}

/** In milliseconds, from seconds or a date. */
export function parseRetryAfter(header: string | null): number | undefined {
  const text = header?.trim() ?? ''
  if (/^\d+$/.test(text)) return Number(text) * 1000
  const date = Date.parse(text)
  return Number.isNaN(date) ? undefined : Math.max(0, date - Date.now())
}
