import type { LocalEndpoint } from '@velmora/core/types'
import { fetchWith } from '@velmora/ground'
import { type JsonRecord, parseRecord } from '@velmora/ground/json'
import { lost, refused, unreadable } from '../ModelFailure.ts'
import { requestBody } from '../requestBody.ts'
import { addressOf } from './metricsOf.ts'
import { sse } from './sse.ts'
import { whileItWorks } from './whileItWorks.ts'

const WHO = 'The model on this computer'

/** Long prompts take a slow model many minutes, after which the platform's own client would give up. */
const patientFetch = fetchWith({ headersTimeout: 0, bodyTimeout: 0 })

export interface Posted {
  /** Below the server's address. */
  readonly path: '/v1/chat/completions' | '/infill'
  readonly body: object & { readonly messages?: readonly object[] }
  readonly signal: AbortSignal | undefined
  /** After it, a server that has nothing in work is given up. */
  readonly timeoutMs?: number | undefined
  /** Nobody waits for it, so any other request goes first. */
  readonly isAhead?: boolean | undefined
}

/** What the servers read ahead, by their address. */
const ahead = new Map<string, AbortController>()

/** An answer that comes whole. */
export async function postWhole(endpoint: LocalEndpoint, posted: Posted): Promise<JsonRecord> {
  const limit = whileItWorks(endpoint, posted.signal, posted.timeoutMs)
  try {
    const response = await post(endpoint, posted, limit.signal)
    const text = await response.text().catch(error => lost(WHO, error, limit.signal))
    return parseRecord(text) ?? unreadable(WHO)
  } finally {
    limit.release()
  }
}

/** The events of an answer that streams. Whoever asks for the first one learns whether the server refuses. */
export async function* postStream(endpoint: LocalEndpoint, posted: Posted): AsyncGenerator<JsonRecord> {
  const limit = whileItWorks(endpoint, posted.signal, posted.timeoutMs)
  try {
    const { body } = await post(endpoint, posted, limit.signal)
    yield* sse(body ?? [], WHO, limit.signal)
  } finally {
    limit.release()
  }
}

async function post(endpoint: LocalEndpoint, { path, body: sent, isAhead }: Posted, limit: AbortSignal) {
  // What it has read by then, the server knows all the same.
  ahead.get(endpoint.baseUrl)?.abort()
  const way = new AbortController()
  if (isAhead) ahead.set(endpoint.baseUrl, way)
  const signal = isAhead ? AbortSignal.any([limit, way.signal]) : limit
  const { body, length } = requestBody(sent)
  const response = await patientFetch(addressOf(endpoint, path), {
    method: 'POST',
    headers: {
      'content-type': 'application/json',
      'content-length': String(length),
      authorization: `Bearer ${endpoint.apiKey}`,
    },
    body,
    duplex: 'half',
    signal,
  }).catch(error => lost(WHO, error, signal))
  if (response.ok) return response
  throw refused(WHO, response.status, await response.text().catch(() => ''))
}
