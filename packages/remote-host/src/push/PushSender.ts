import { isAllowedPushEndpoint, type VapidKeys, vapidAuthorization } from '@velmora/protocol'
import { type Fetch, postPush } from './postPush.ts'

export interface PushRequest {
  readonly endpoint: string
  /** Sealed for the device's browser. */
  readonly body: Uint8Array<ArrayBuffer>
  readonly ttlSeconds: number
  readonly urgency: 'high' | 'normal' | 'low'
  /** A newer message takes the place of one with the same topic that was not delivered yet. */
  readonly topic?: string
}

export interface PushResult {
  readonly ok: boolean
  /** What the push service answered, if it did. */
  readonly status: number | null
  /** The subscription is dead: the device has to subscribe again. */
  readonly gone: boolean
  readonly error?: string
}

/** Brings sealed notifications to the push services of browsers. */
export interface PushSender {
  readonly kind: 'direct' | 'relay'
  /** What devices name when they subscribe; null while nothing can be sent. */
  applicationServerKey(): string | null
  send(request: PushRequest): Promise<PushResult>
}

interface DirectOptions {
  readonly keys: VapidKeys
  /** Where push services reach whoever runs this computer. */
  readonly subject: string
  readonly extraOrigins?: readonly string[]
  readonly fetch?: Fetch
  readonly now?: () => number
}

/** Sends from this computer, with a key of its own. */
export class DirectPushSender implements PushSender {
  readonly kind = 'direct'
  readonly #options: DirectOptions

  constructor(options: DirectOptions) {
    this.#options = options
  }

  applicationServerKey(): string {
    return this.#options.keys.publicKey
  }

  async send(request: PushRequest): Promise<PushResult> {
    const { keys, subject, extraOrigins, fetch = globalThis.fetch, now = Date.now } = this.#options
    if (!isAllowedPushEndpoint(request.endpoint, extraOrigins))
      return failed('not a known browser push service', { gone: true })
    return postPush(fetch, request, await vapidAuthorization(request.endpoint, keys, subject, now()))
  }
}

export interface RelayPush {
  /** The relay's own key, as it last said; null when it sends no notifications. */
  readonly relayPushKey: string | null
  pushRequest(request: PushRequest): Promise<PushResult>
}

/** Has the relay send, with the relay's key. */
export class RelayPushSender implements PushSender {
  readonly kind = 'relay'
  readonly #relay: RelayPush

  constructor(relay: RelayPush) {
    this.#relay = relay
  }

  applicationServerKey(): string | null {
    return this.#relay.relayPushKey
  }

  async send(request: PushRequest): Promise<PushResult> {
    if (this.applicationServerKey() === null) return failed('the relay does not send notifications')
    return this.#relay.pushRequest(request)
  }
}

export function failed(error: string, { gone = false } = {}): PushResult {
  return { ok: false, status: null, gone, error }
}
