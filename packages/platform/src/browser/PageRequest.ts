import type { SchemeAnswer } from '../platform.ts'
import type { Connection } from './Connection.ts'
import type { Commands, HttpHeader, PausedRequest } from './protocol.ts'

/** Without leave to open windows or to download, a page can do neither, whatever the user clicks. */
const SANDBOX = 'sandbox allow-scripts allow-same-origin allow-forms allow-modals'

/** What a page could ask the user for by a question of the browser's own. The browser refuses all other permissions. */
const DEVICES = 'display-capture=(), usb=(), hid=(), serial=(), bluetooth=()'

/** A request of a page that waits until somebody answers it, lets it pass or refuses it. */
export class PageRequest {
  readonly url: string
  readonly method: string
  readonly isDocument: boolean
  readonly isRedirected: boolean
  /** Why the network had no answer; null before it was asked. */
  readonly failure: string | null
  readonly #request: PausedRequest
  readonly #connection: Connection

  constructor(request: PausedRequest, connection: Connection) {
    this.url = request.request.url
    this.method = request.request.method
    this.isDocument = request.resourceType === 'Document'
    this.isRedirected = request.redirectedRequestId !== undefined
    this.failure = request.responseErrorReason ?? null
    this.#request = request
    this.#connection = connection
  }

  answer({ status, headers, body = new Uint8Array() }: SchemeAnswer): void {
    const responseHeaders = Object.entries(headers).map(([name, value]) => ({ name, value }))
    this.#send('Fetch.fulfillRequest', {
      requestId: this.#request.requestId,
      responseCode: status,
      responseHeaders: this.isDocument ? [...responseHeaders, ...policies(SANDBOX)] : responseHeaders,
      body: Buffer.from(body).toString('base64'),
    })
  }

  /** Lets the request out; a document's answer comes back here once more. */
  pass(): void {
    const { requestId } = this.#request
    this.#send('Fetch.continueRequest', { requestId, interceptResponse: this.isDocument })
  }

  /** Hands on what the network answered. False when it has not been asked yet. */
  forwardAnswer(): boolean {
    const { requestId, responseStatusCode, responseHeaders = [] } = this.#request
    if (this.failure) this.#send('Fetch.failRequest', { requestId, errorReason: this.failure })
    else if (responseStatusCode === undefined) return false
    else
      this.#send('Fetch.continueResponse', {
        requestId,
        responseCode: responseStatusCode,
        // The page's sockets pass no request filter, so its policy has to keep them at home.
        responseHeaders: [...responseHeaders, ...policies(`${SANDBOX}; connect-src 'self'`)],
      })
    return true
  }

  /** The page stays as it is. */
  refuse(): void {
    const { requestId } = this.#request
    this.#send('Fetch.failRequest', {
      requestId,
      errorReason: this.isDocument ? 'Aborted' : 'BlockedByClient',
    })
  }

  /** A page that has gone no longer waits for its requests. */
  #send<M extends keyof Commands>(method: M, params: Commands[M][0]): void {
    this.#connection.send(method, params).catch(() => undefined)
  }
}

function policies(content: string): readonly HttpHeader[] {
  return [
    { name: 'Content-Security-Policy', value: content },
    { name: 'Permissions-Policy', value: DEVICES },
  ]
}
