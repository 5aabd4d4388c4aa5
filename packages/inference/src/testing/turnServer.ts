import { createServer, type IncomingMessage, type ServerResponse } from 'node:http'
import type { AddressInfo } from 'node:net'
import { setTimeout } from 'node:timers/promises'
import type { ScriptedTurn } from '@velmora/core'
import { messageOf } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'

/** One answer of a test server: a reply of the model, or a failure of the service. */
export interface ServedTurn extends Omit<ScriptedTurn, 'costUsd'> {
  readonly error?: { readonly status: number; readonly message: string }
  /** A failure of this type in the middle of the answer. Only for services that stream. */
  readonly breaksOff?: string
  /** The connection closes in the middle of the answer, without a word. Only for services that stream. */
  readonly endsEarly?: boolean
  /** What another model had answered before it declined and this one took over. Only for Anthropic's service. */
  readonly before?: ServedTurn
}

/** A turn may cite the call ids that the tool results of its request name, oldest first, and may take its time. */
export type ServedScript = readonly (
  | ServedTurn
  | ((callIds: readonly string[]) => ServedTurn | Promise<ServedTurn>)
)[]

export type Body = Readonly<Record<string, unknown>>

export interface TurnServer {
  /** The address without a path. */
  readonly origin: string
  readonly key: string
  /** The bodies that were accepted. */
  readonly requests: readonly Body[]
  /** Why the others were not. */
  readonly refusals: readonly string[]
  close(): Promise<void>
}

/** What sets one model service apart from another. */
export interface Service {
  readonly path: string
  readonly key: string
  /** Throws a `Refusal` for everything that the real service doesn't take. */
  check(request: IncomingMessage, body: Body): void
  /** Answers what is asked at another address, if it is known there. */
  besides?(request: IncomingMessage, response: ServerResponse): boolean
  /** Answers what only lets the model read, if the request is such a one. It is no turn. */
  read?(body: Body, response: ServerResponse): boolean
  answer(turn: ServedTurn, body: Body, step: number, response: ServerResponse): void
  fail(status: number, message: string, response: ServerResponse): void
}

export class Refusal extends Error {
  readonly status: number

  constructor(status: number, message: string) {
    super(message)
    this.status = status
  }
}

/** Plays a script over loopback HTTP, as a model service would answer. */
export async function startTurnServer(service: Service, script: ServedScript): Promise<TurnServer> {
  const requests: Body[] = []
  const refusals: string[] = []
  let step = 0

  const serve = async (request: IncomingMessage, response: ServerResponse) => {
    if (request.method === 'HEAD') return void response.end()
    if (service.besides?.(request, response)) return
    if (request.method !== 'POST' || request.url?.split('?')[0] !== service.path) {
      throw new Refusal(404, `Not found: ${request.method} ${request.url}`)
    }
    const body = parseBody(await textOf(request))
    service.check(request, body)
    if (service.read?.(body, response)) return
    requests.push(body)
    const entry = script[step]
    if (!entry) throw new Refusal(400, `The script has no turn for step ${step}.`)
    const turn = typeof entry === 'function' ? await entry(citedCallIds(body)) : entry
    if (turn.delayMs) await setTimeout(turn.delayMs, undefined, { ref: false })
    // A request that was given up doesn't use up its turn.
    if (response.destroyed) return
    if (turn.error) service.fail(turn.error.status, turn.error.message, response)
    else service.answer(turn, body, step, response)
    step++
  }

  const server = createServer((request, response) => {
    serve(request, response).catch((error: unknown) => {
      const status = error instanceof Refusal ? error.status : 500
      refusals.push(messageOf(error))
      service.fail(status, messageOf(error), response)
    })
  })
  await new Promise<void>(resolve => server.listen(0, '127.0.0.1', resolve))
  const { port } = server.address() as AddressInfo
  return {
    origin: `http://127.0.0.1:${port}`,
    key: service.key,
    requests,
    refusals,
    close: () =>
      new Promise(resolve => {
        server.close(() => resolve())
        server.closeAllConnections()
      }),
  }
}

export function sendJson(response: ServerResponse, status: number, body: object): void {
  response.writeHead(status, { 'content-type': 'application/json' }).end(JSON.stringify(body))
}

export function refuseUnless(condition: unknown, message: string): asserts condition {
  if (!condition) throw new Refusal(400, message)
}

/** The records of a member that must be a list of them. */
export function recordsOf(value: unknown, where: string): Body[] {
  refuseUnless(Array.isArray(value) && value.every(isRecord), `${where}: Input should be a valid list`)
  return value.filter(isRecord)
}

async function textOf(request: IncomingMessage): Promise<string> {
  const chunks: Buffer[] = []
  for await (const chunk of request) chunks.push(chunk)
  return Buffer.concat(chunks).toString('utf8')
}

function parseBody(text: string): Body {
  const body: unknown = JSON.parse(text, (_, value: unknown) => {
    refuseUnless(
      typeof value !== 'string' || value.isWellFormed(),
      'The request body is not valid JSON: no low surrogate in string',
    )
    return value
  })
  refuseUnless(isRecord(body), 'The request body is not a JSON object')
  return body
}

function citedCallIds(body: Body): string[] {
  const cited = JSON.stringify(body.messages).matchAll(/call_id: (\w+)/g)
  return [...new Set([...cited].map(match => match[1] ?? ''))]
}
