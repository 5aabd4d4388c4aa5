import { causesOf, messageOf } from '@velmora/ground'
import type { ApiConfig } from '../types.ts'

export type Fetch = typeof globalThis.fetch

interface ApiRequest {
  readonly method: string
  readonly url: URL
  readonly token: string | undefined
  /** Sent as JSON, unless it is absent. */
  readonly body?: unknown
  readonly signal: AbortSignal
}

/**
 * Sends one request to a service's API. The token travels only in the header that the connection names, and redirects
 * are not followed: they could take it elsewhere.
 */
export async function callApi(
  { auth, headers: fixed }: ApiConfig,
  { method, url, token, body, signal }: ApiRequest,
  fetch: Fetch,
): Promise<Response> {
  const headers = new Headers(fixed)
  if (token && auth.kind === 'bearer') headers.set('Authorization', `Bearer ${token}`)
  if (token && auth.kind === 'header') headers.set(auth.name, token)
  if (body !== undefined) headers.set('Content-Type', 'application/json')
  return fetch(url.href, {
    method,
    headers,
    ...(body !== undefined && { body: JSON.stringify(body) }),
    redirect: 'manual',
    signal,
  })
}

/** The beginning of what was answered, in characters. What could not be read is left out. */
export async function beginningOf({ body }: Response, length: number): Promise<string> {
  const decoder = new TextDecoder()
  let text = ''
  try {
    for await (const piece of body ?? []) {
      text += decoder.decode(piece, { stream: true })
      if (text.length > length) break
    }
  } catch {
    // The beginning may say enough.
  }
  return text
}

/** The client itself only says that it failed; the reason is inside, for a host with many addresses one for each. */
export function networkReason(error: unknown): string {
  const reasons = causesOf(error).flatMap(cause => (cause instanceof AggregateError ? cause.errors : [cause]))
  return messageOf(reasons.at(-1))
}
