import https from 'node:https'
import { Deferred, isRecord, parseRecord, proxyFor, textIn } from '@velmora/ground'
import {
  type DeviceCertificate,
  type Envelope,
  randomBytes,
  sign,
  toBase64Url,
  utf8,
} from '@velmora/protocol'
import { WebSocket } from 'ws'
import type { HostIdentity } from '../HostIdentity.ts'
import { failed, type PushRequest, type PushResult } from '../push/PushSender.ts'
import type { RelayNotice, RelayOrder, RelayTransport } from './RelayTransport.ts'

const PUSH_TIMEOUT_MS = 20_000
const HANDSHAKE_TIMEOUT_MS = 20_000
const PULSE_MS = 30_000
/** What a slow line still carries in that time, such as a phone's in a tunnel. */
const SLOWEST_BYTES = 4_000 * 30
/** More than any frame needs; a relay must not fill the memory. */
const MAX_MESSAGE_BYTES = 4 * 1024 * 1024

interface RelayOptions {
  readonly url: string
  readonly identity: HostIdentity
  /** PEM text; with it, only these may vouch for the relay. */
  readonly authorities?: string
  /** This computer's certificate from the account, while it has one. */
  readonly certificate?: () => DeviceCertificate | undefined
  /** Hears why the relay can't be reached, and null once it is. */
  readonly onUnreachable?: ((reason: string | null) => void) | undefined
}

/** Keeps one connection to the relay, and opens it again whenever it drops. */
export class WebSocketRelayTransport implements RelayTransport {
  readonly #options: RelayOptions
  #socket: WebSocket | undefined
  #registered = false
  /** Through this connection. */
  #sentBytes = 0
  #closed = true
  /** Connections begun since the last one that the relay accepted. */
  #attempts = 0
  #retry: NodeJS.Timeout | undefined
  #pushKey: string | null = null
  readonly #pushes = new Map<string, (result: PushResult) => void>()
  #connecting: Deferred<void> | undefined
  #onFrame: (envelope: unknown) => void = () => {}
  #onStatus: (connected: boolean) => void = () => {}
  #onControl: (notice: RelayNotice) => void = () => {}

  constructor(options: RelayOptions) {
    this.#options = options
  }

  get connected(): boolean {
    return this.#registered && this.#socket?.readyState === WebSocket.OPEN
  }

  async connect(): Promise<void> {
    this.#closed = false
    // First, as it fails at once for what is no address.
    this.#open()
    this.#connecting = new Deferred()
    return this.#connecting.promise
  }

  close(): void {
    this.#closed = true
    clearTimeout(this.#retry)
    const socket = this.#socket
    this.#socket = undefined
    if (socket) {
      socket.close()
      this.#onSocketClosed()
    } else this.#failConnecting()
  }

  registerAnew(): void {
    this.#socket?.close()
  }

  send(envelope: Envelope): void {
    if (this.#socket?.readyState !== WebSocket.OPEN) return
    const text = JSON.stringify(envelope)
    this.#sentBytes += text.length
    this.#socket.send(text)
  }

  sendControl(order: RelayOrder): void {
    if (this.connected) this.#socket?.send(JSON.stringify(order))
  }

  onFrame(listener: (envelope: unknown) => void): void {
    this.#onFrame = listener
  }

  onStatus(listener: (connected: boolean) => void): void {
    this.#onStatus = listener
  }

  onControl(listener: (notice: RelayNotice) => void): void {
    this.#onControl = listener
  }

  /** Also while the connection is down: the relay keeps its key. */
  get relayPushKey(): string | null {
    return this.#pushKey
  }

  async pushRequest({ endpoint, body, ttlSeconds, urgency, topic }: PushRequest): Promise<PushResult> {
    if (!this.connected) return failed('not connected to the relay')
    const id = toBase64Url(randomBytes(12))
    const { promise, resolve } = new Deferred<PushResult>()
    this.#pushes.set(id, resolve)
    const late = () => this.#settlePush(id, failed('the relay did not answer in time'))
    const timer = setTimeout(late, PUSH_TIMEOUT_MS).unref()
    const order = { t: 'push', id, endpoint, body: toBase64Url(body), ttl: ttlSeconds, urgency, topic }
    this.#socket?.send(JSON.stringify(order))
    return promise.finally(() => clearTimeout(timer))
  }

  #open(): void {
    const { url, authorities } = this.#options
    const socket = new WebSocket(url, {
      maxPayload: MAX_MESSAGE_BYTES,
      handshakeTimeout: HANDSHAKE_TIMEOUT_MS,
      // Left to itself, the client knows no proxy.
      ...(proxyFor(new URL(url.replace(/^ws/i, 'http'))) && { agent: https.globalAgent }),
      ...(authorities !== undefined && { ca: authorities }),
    })
    this.#socket = socket
    socket.on('open', () => {
      this.#greet(socket)
      this.#sentBytes = 0
      watchPulse(
        socket,
        () => this.#registered,
        () => this.#sentBytes,
      )
    })
    socket.on('message', data => {
      if (this.#socket === socket) this.#hear(socket, String(data))
    })
    // The close that follows decides what happens next.
    socket.on('error', ({ message, code = '' }: NodeJS.ErrnoException) => {
      if (this.#socket === socket) this.#options.onUnreachable?.(message || code)
    })
    socket.on('close', () => {
      if (this.#socket === socket) this.#onSocketClosed()
    })
  }

  #greet(socket: WebSocket): void {
    const { identity, certificate } = this.#options
    const { hostId, publicKeyRaw: hostPublicKey } = identity
    const cert = certificate?.()
    socket.send(JSON.stringify({ t: 'connect', role: 'host', hostId, hostPublicKey, cert }))
  }

  #hear(socket: WebSocket, text: string): void {
    const message = parseRecord(text)
    if (!message) return
    const { t } = message
    if (t === 'challenge' && typeof message.nonce === 'string') void this.#prove(socket, message.nonce)
    else if (t === 'push_result' && typeof message.id === 'string')
      this.#settlePush(message.id, pushResult(message))
    else if (t === 'connected') this.#onRegistered(message)
    else if (t === 'relay_error') this.#onRefused(textIn(message, 'message'))
    else if (t === 'revocation' || t === 'cert_ok') this.#onControl({ ...message, t })
    else if (message.to && message.from && message.frame) this.#onFrame(message)
  }

  /** Answers on the socket that asked, and on no other. */
  async #prove(socket: WebSocket, nonce: string): Promise<void> {
    const { privateKey } = this.#options.identity.signingKey
    const sig = await sign(privateKey, utf8(`velmora-relay-challenge:${nonce}`))
    if (socket.readyState === WebSocket.OPEN) socket.send(JSON.stringify({ t: 'auth', sig }))
  }

  #onRegistered({ push }: Message): void {
    this.#pushKey = isRecord(push) ? textIn(push, 'vapidPublicKey') || null : null
    this.#registered = true
    this.#attempts = 0
    this.#options.onUnreachable?.(null)
    this.#onStatus(true)
    this.#connecting?.resolve()
    this.#connecting = undefined
  }

  #onRefused(reason: string): void {
    this.#options.onUnreachable?.(reason)
    this.#failConnecting(`relay refused the connection: ${reason}`)
  }

  #onSocketClosed(): void {
    const wasRegistered = this.#registered
    this.#registered = false
    for (const id of [...this.#pushes.keys()])
      this.#settlePush(id, failed('the connection to the relay was lost'))
    if (wasRegistered) this.#onStatus(false)
    if (this.#closed) this.#failConnecting()
    else this.#reconnect()
  }

  #reconnect(): void {
    this.#attempts += 1
    this.#retry = setTimeout(
      () => {
        if (!this.#closed) this.#open()
      },
      reconnectDelay(this.#attempts) * (0.8 + Math.random() * 0.4),
    ).unref()
  }

  #settlePush(id: string, result: PushResult): void {
    const settle = this.#pushes.get(id)
    this.#pushes.delete(id)
    settle?.(result)
  }

  #failConnecting(reason = 'connection closed before registering'): void {
    this.#connecting?.reject(new Error(reason))
    this.#connecting = undefined
  }
}

/**
 * A connection can end without a word, as while a laptop sleeps, and a relay can leave this computer waiting at its
 * door. Nobody would reach it any more. A slow line still carries what was sent before the question, which takes time.
 */
function watchPulse(socket: WebSocket, isRegistered: () => boolean, sentBytes: () => number): void {
  let unanswered = 0
  let arrived = 0
  const timer = setInterval(() => {
    if (unanswered > (sentBytes() - arrived) / SLOWEST_BYTES || !isRegistered()) socket.terminate()
    unanswered++
    socket.ping(String(sentBytes()))
  }, PULSE_MS).unref()
  socket.on('pong', data => {
    unanswered = 0
    // A relay may also send some that answer nothing.
    arrived = Math.max(arrived, Number(data) || 0)
  })
  socket.on('close', () => clearInterval(timer))
}

/** In milliseconds; the first attempt after a loss is number 1. */
export function reconnectDelay(attempt: number): number {
  return Math.min(30_000, 500 * 2 ** Math.min(attempt, 6))
}

type Message = Readonly<Record<string, unknown>>

function pushResult({ ok, status, gone, error }: Message): PushResult {
  const code = typeof status === 'number' ? status : null
  if (ok === true) return { ok, status: code || 201, gone: false }
  const reason = typeof error === 'string' && error ? error : 'the relay could not send it'
  return { ok: false, status: code, gone: gone === true, error: reason }
}
