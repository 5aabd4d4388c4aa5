import { type JsonRecord, parseRecord } from '@velmora/ground/json'
import { failure2, lost, unreadable } from './ModelFailure.ts'
import { sse } from './sse.ts'

/** Somebody who answers requests for a model. */
export interface ModelService {
  /** How a failure calls it. */
  readonly name: string
  readonly fetch: (
    url: string,
    init: {
      readonly method: 'POST'
      readonly headers: Record<string, string>
      readonly body: string
      readonly signal: AbortSignal | null
    },
  ) => Promise<Response>
}

export interface ModelRequest {
  readonly url: string
  readonly headers: Readonly<Record<string, string>>
  readonly body: object
  readonly signal: AbortSignal | undefined
}

/** As much of an HTTP answer as is read here. */
interface Response {
  readonly ok: boolean
  readonly status: number
  readonly body: AsyncIterable<Uint8Array> | null
  text(): Promise<string>
}

/** An answer that comes whole. */
export async function askWhole(service: ModelService, request: ModelRequest): Promise<JsonRecord> {
  const response = await post(service, request)
  const text = await response.text().catch(error => lost(service.name, error, request.signal))
  return parseRecord(text) ?? unreadable(service.name)
}

/** The events of an answer that streams. */
export async function* askStream(service: ModelService, request: ModelRequest): AsyncGenerator<JsonRecord> {
  const headers = { accept: 'text/event-stream', ...request.headers }
  const { body } = await post(service, { ...request, headers })
  yield* sse(body ?? [], service.name, request.signal)
}

async function post({ name, fetch }: ModelService, request: ModelRequest): Promise<Response> {
  const { url, headers, body, signal } = request
  const response = await fetch(url, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...headers },
    body: JSON.stringify(body, wellFormed),
    signal: signal ?? null,
  }).catch(error => lost(name, error, signal))
  if (!response.ok) throw await failure2(response, name)
  return response
}

/** Half a character, such as a cut text may end in, is refused by the services. */
function wellFormed(_key: string, value: unknown): unknown {
  return typeof value === 'string' ? value.toWellFormed() : value
}
