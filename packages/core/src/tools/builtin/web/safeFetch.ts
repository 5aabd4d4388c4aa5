import { limitTime, messageOf, withAbort } from '@velmora/ground'
import { checkUrl, type Resolve } from './address.ts'
import { decodePage } from './decodePage.ts'
import type { WebAnswer, WebFetch } from './webClient.ts'

const UA =
  'Mozilla/5.0 (Windows NT 10.0; Win64; x64) AppleWebKit/537.36 (KHTML, like Gecko) Chrome/140.0 Safari/537.36 Velmora'
export const MAX_BYTES = 5 * 1024 * 1024
const TIMEOUT_MS = 15_000
const MAX_REDIRECTS = 5

const HEADERS = {
  'user-agent': UA,
  accept: 'text/html,application/xhtml+xml,application/json,text/plain;q=0.9,*/*;q=0.5',
  'accept-language': 'en-US,en;q=0.9',
}

export interface FetchedPage {
  /** The address of the page, after redirects. */
  readonly url: string
  readonly status: number
  /** The content type in small letters, or an empty text. */
  readonly type: string
  readonly text: string
  /** Only the beginning of the page was read, because it's larger than `MAX_BYTES`. */
  readonly truncated: boolean
}

export interface SafeFetchOptions {
  readonly fetch: WebFetch
  readonly resolve: Resolve
  readonly signal?: AbortSignal
  readonly method?: string
  readonly body?: string
  /** Their names in small letters; they count before the usual ones. */
  readonly headers?: Readonly<Record<string, string>>
}

/** A failure behind a redirect, of which the text may quote what the page redirected to. */
export class RedirectError extends Error {
  override readonly name = 'RedirectError'
}

export class PageTimeout extends Error {
  override readonly name = 'PageTimeout'

  constructor() {
    super('The page took too long to answer.')
  }
}

/**
 * Reads a public web page. Whoever follows addresses from pages must go through here: neither an address nor a
 * redirect leads to this computer or the local network.
 */
export async function safeFetch(raw: string, options: SafeFetchOptions): Promise<FetchedPage> {
  const { signal, release } = limitTime(options.signal, TIMEOUT_MS, new PageTimeout())
  try {
    return await withAbort(readPage(raw, options, signal), signal)
  } catch (error) {
    throw reasonOf(error)
  } finally {
    release()
  }
}

async function readPage(raw: string, options: SafeFetchOptions, signal: AbortSignal): Promise<FetchedPage> {
  const { fetch, resolve, method = 'GET', body } = options
  const headers = { ...HEADERS, ...options.headers }
  let url = await checkUrl(raw, resolve)
  let request = { method, ...(body !== undefined && { body }) }
  for (let redirects = 0; ; redirects++) {
    signal.throwIfAborted()
    const asked = fetch(url.href, { ...request, headers, redirect: 'manual', signal })
    const answer = await (redirects ? asked.catch(behindRedirect) : asked)
    const target = redirectOf(answer)
    if (target === undefined) return pageOf(url, answer)
    answer.body?.cancel().catch(() => {})
    if (redirects === MAX_REDIRECTS) throw new Error('The page redirected too many times.')
    if (!URL.canParse(target, url.href))
      throw new Error('The page redirected to something that is not a web address.')
    url = await checkUrl(new URL(target, url).href, resolve).catch(behindRedirect)
    request = { method: 'GET' }
  }
}

function behindRedirect(error: unknown): never {
  throw error instanceof PageTimeout ? error : new RedirectError(messageOf(reasonOf(error)), { cause: error })
}

function redirectOf({ status, headers }: WebAnswer): string | undefined {
  const location = status >= 300 && status < 400 ? headers.get('location') : null
  // Headers come as one character for each byte, and servers write addresses in UTF-8.
  return location === null ? undefined : Buffer.from(location, 'latin1').toString()
}

async function pageOf(url: URL, { status, headers, body }: WebAnswer): Promise<FetchedPage> {
  const type = headers.get('content-type')?.toLowerCase() ?? ''
  const { bytes, truncated } = await readBody(body)
  return { url: url.href, status, type, text: decodePage(bytes, type), truncated }
}

async function readBody(body: WebAnswer['body']): Promise<{ bytes: Uint8Array; truncated: boolean }> {
  const pieces: Uint8Array[] = []
  const reader = body?.getReader()
  let length = 0
  for (;;) {
    const piece = (await reader?.read())?.value
    if (!piece) return { bytes: Buffer.concat(pieces), truncated: false }
    length += piece.byteLength
    if (length > MAX_BYTES) {
      reader?.cancel().catch(() => {})
      return { bytes: Buffer.concat(pieces), truncated: true }
    }
    pieces.push(piece)
  }
}

/** The client only says that it failed; the reason is inside, for a host with many addresses one for each. */
function reasonOf(error: unknown): unknown {
  if (error instanceof AggregateError) return reasonOf(error.errors[0])
  return error instanceof TypeError && error.cause ? reasonOf(error.cause) : error
}
