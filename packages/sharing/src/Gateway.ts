import { isRecord, limitTime, parseRecord, textIn } from '@velmora/ground'
import { type Key, signNodeRequest } from '@velmora/protocol'
import { GatewayError } from './GatewayError.ts'

export type Fetch = (url: string, init: RequestInit) => Promise<Response>

export interface GatewayOptions {
  readonly apiOrigin: string
  readonly deviceId: string
  readonly signingKey: Key
  readonly headers?: Readonly<Record<string, string>>
  readonly userAgent?: string
  readonly fetch?: Fetch
}

interface Patience {
  readonly timeoutMs: number
  readonly signal?: AbortSignal
}

type Answer = Readonly<Record<string, unknown>>

/** The account service's gateway, which knows this computer by the signature of each request. */
export class Gateway {
  readonly #options: GatewayOptions

  constructor(options: GatewayOptions) {
    this.#options = options
  }

  async post(path: string, content: object, { timeoutMs, signal }: Patience): Promise<Answer> {
    const { apiOrigin, deviceId, signingKey, headers, userAgent, fetch = globalThis.fetch } = this.#options
    // The signature holds for this very text.
    const body = JSON.stringify(content)
    const request = { device: deviceId, method: 'POST', path, body }
    const authorization = await signNodeRequest(signingKey, request)
    const limit = limitTime(signal, timeoutMs, new Error('no answer in time'))
    try {
      const answer = await fetch(`${apiOrigin.replace(/\/+$/, '')}${path}`, {
        method: 'POST',
        headers: {
          ...headers,
          authorization,
          'content-type': 'application/json',
          'user-agent': userAgent ?? 'Velmora-node/0.1',
        },
        body,
        signal: limit.signal,
        redirect: 'manual',
      })
      return resultOf(answer, await answer.text())
    } finally {
      limit.release()
    }
  }
}

function resultOf({ ok, status }: Response, text: string): Answer {
  const content = parseRecord(text)
  if (ok && content) return content
  if (ok) throw new GatewayError(status, 'bad_response', 'The gateway sent no JSON.')
  const error = isRecord(content?.error) ? content.error : {}
  const message = textIn(error, 'message') || `The gateway answered ${status}.`
  throw new GatewayError(status, textIn(error, 'code') || `http_${status}`, message)
}
