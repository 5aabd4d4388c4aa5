import { causesOf, linesOf, messageOf, textIn } from '@velmora/ground'
import { isRecord, parseRecord } from '@velmora/ground/json'

/** As much of an HTTP answer as is read here. */
interface Response {
  readonly ok: boolean
  readonly status: number
  readonly body: AsyncIterable<Uint8Array> | null
  text(): Promise<string>
}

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
      readonly signal: AbortSignal
    },
  ) => Promise<Response>
}

export async function post(
  { name, fetch }: ModelService,
  url: string,
  headers: Readonly<Record<string, string>>,
  body: object,
  signal: AbortSignal,
): Promise<Response> {
  const response = await fetch(url, {
    method: 'POST',
    headers: { 'content-type': 'application/json', ...headers },
    body: JSON.stringify(body, wellFormed),
    signal,
  }).catch(error => {
    if (signal.aborted) throw error
    throw new Error(`${name} could not be reached: ${messageOf(causesOf(error).at(-1))}`, { cause: error })
  })
  if (!response.ok) throw await failure2(response, name)
  return response
}

/** What a service says when it refuses. */
export async function failure2(response: Response, who: string): Promise<ServiceRefusal> {
  const text = (await response.text().catch(() => '')).slice(0, 400)
  const answer = parseRecord(text)
  const detail = answer ? failureIn(answer) : text
  const message = `${who} answered ${response.status}${detail && `: ${detail}`}`
  return new ServiceRefusal(message, response.status, answer ? detail : '')
}

export class ServiceRefusal extends Error {
  override readonly name = 'ServiceRefusal'
  readonly status: number
  /** The service's own words; empty when it gave none in the form of its errors. */
  readonly reason: string

  constructor(message: string, status: number, reason: string) {
    super(message)
    this.status = status
    this.reason = reason
  }
}

/** The words for a failure in an answer or in an event of a stream; empty without any. */
export function failureIn(answer: Readonly<Record<string, unknown>>): string {
  const { error } = answer
  return isRecord(error) ? textIn(error, 'message') : textIn(answer, 'error')
}

export interface ServerEvent {
  readonly event: string | null
  readonly data: string
}

/** The events of a streamed answer, as they come. */
export async function* sse({ body }: Pick<Response, 'body'>): AsyncGenerator<ServerEvent> {
  if (!body) return
  let event: string | null = null
  for await (const line of linesOf(body)) {
    if (line.startsWith('event:')) event = line.slice(6).trim()
    else if (line.startsWith('data:')) {
      yield { event, data: line.slice(5).trim() }
      event = null
    }
  }
}

/** Half a character, such as a cut text may end in, is refused by the services. */
function wellFormed(_key: string, value: unknown): unknown {
  return typeof value === 'string' ? value.toWellFormed() : value
}
