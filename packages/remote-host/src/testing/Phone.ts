import {
  createCipheriv,
  createDecipheriv,
  createHash,
  createHmac,
  createPublicKey,
  diffieHellman,
  generateKeyPairSync,
  hkdfSync,
  type KeyObject,
  sign,
  verify,
} from 'node:crypto'
import { vi } from 'vitest'
import type { TestRelay } from './relay.ts'

type Fields = Readonly<Record<string, unknown>>

const ANSWER = { timeout: 10_000, interval: 20 }

interface Channel {
  readonly sid: string
  readonly send: Buffer
  readonly receive: Buffer
}

/**
 * A paired device, written with nothing of the protocol's own code: a phone that keeps to the wire format has to work.
 */
export class Phone {
  readonly id: string
  keys = generateKeyPairSync('ed25519')
  /** Frames that came in the clear, and the payloads of sealed ones. */
  readonly frames: Fields[] = []
  readonly messages: Fields[] = []
  readonly #orders = new Map<string, object>()
  readonly #send: (hostId: string, frame: object) => void
  #hostId = ''
  /** From the pairing code. A device of the account knows the host by its certificate, which is left out here. */
  #hostKey: KeyObject | undefined
  #ephemeral = generateKeyPairSync('x25519')
  #hello: Fields = {}
  #channel: Channel | undefined
  #sealed = 0
  #commands = 0

  constructor(id: string, relay: TestRelay) {
    this.id = id
    this.#send = relay.join(id, frame => this.#receive(frame))
  }

  get publicKey(): string {
    return rawOf(this.keys.publicKey)
  }

  /** Reads the pairing code and asks to be paired. */
  pair(code: string): void {
    const token = JSON.parse(Buffer.from(code, 'base64url').toString())
    this.#hostId = token.hostId
    this.#hostKey = createPublicKey({
      key: { kty: 'OKP', crv: 'Ed25519', x: token.hostPublicKey },
      format: 'jwk',
    })
    const named = {
      deviceId: this.id,
      publicKey: this.publicKey,
      name: 'My phone',
      platform: 'ios',
      issuedAt: Date.now(),
    }
    const mac = createHmac('sha256', Buffer.from(token.secret, 'base64url'))
      .update(canonical(named))
      .digest('base64url')
    this.#send(this.#hostId, { kind: 'pair_request', request: { ...named, mac } })
  }

  /** Opens a channel; the host's status comes as the first message. */
  connect(hostId = this.#hostId, cert?: unknown): void {
    this.#hostId = hostId
    this.#ephemeral = generateKeyPairSync('x25519')
    this.#sealed = 0
    this.#commands = 0
    const fields = {
      hostId,
      deviceId: this.id,
      ephemeral: rawOf(this.#ephemeral.publicKey),
      nonce: Buffer.from(`${Math.random()}`).toString('base64url'),
      issuedAt: Date.now(),
    }
    this.#hello = fields
    this.#send(hostId, { kind: 'device_hello', ...fields, sig: this.#signed('hs-device', fields), cert })
  }

  /** Sends a signed command and gives its nonce, by which the answer is known. */
  command(command: object, given: { readonly nonce?: string; readonly key?: KeyObject } = {}): string {
    const nonce = given.nonce ?? `nonce-${this.#commands}-${Math.random()}`
    const fields = {
      command,
      hostId: this.#hostId,
      deviceId: this.id,
      counter: this.#commands++,
      nonce,
      issuedAt: Date.now(),
    }
    this.#orders.set(nonce, { ...fields, sig: this.#signed('command', fields, given.key) })
    this.repeat(nonce)
    return nonce
  }

  /** Sends the same signed command again, as when its answer was lost. */
  repeat(nonce: string): void {
    this.#send(this.#hostId, this.#seal(this.#orders.get(nonce) ?? {}))
  }

  /** Sends a command and waits for its answer. */
  async ask(command: object, given?: Parameters<Phone['command']>[1]): Promise<Fields> {
    const nonce = this.command(command, given)
    return vi.waitFor(() => {
      const answer = this.answerTo(nonce)
      if (!answer) throw new Error('The host has not answered yet.')
      return answer
    }, ANSWER)
  }

  /** What the host answered to the command with that nonce, if it did. */
  answerTo(nonce: string): Fields | undefined {
    for (const { topic, data } of this.messages)
      if (topic === 'ack' && isFields(data) && data.nonce === nonce && isFields(data.result))
        return data.result
    return undefined
  }

  /** The proof by which another key takes the place of this one. */
  proveKey(key: KeyObject, publicKey: string): string {
    return this.#signed('rotate-key', { hostId: this.#hostId, deviceId: this.id, publicKey }, key)
  }

  #receive(frame: Fields): void {
    if (frame.kind === 'host_hello') this.#confirm(frame)
    else if (frame.kind === 'msg') this.messages.push(this.#open(frame))
    else this.frames.push(frame)
  }

  #confirm(host: Fields): void {
    const { hostId, deviceId, ephemeral, nonce, issuedAt } = this.#hello
    const transcript = {
      hostId,
      deviceId,
      deviceEphemeral: ephemeral,
      deviceNonce: nonce,
      deviceIssuedAt: issuedAt,
      hostEphemeral: host.ephemeral,
      hostNonce: host.nonce,
      hostIssuedAt: host.issuedAt,
    }
    // Not the host, or its answer to an earlier hello.
    if (this.#hostKey && !isSigned('hs-host', transcript, String(host.sig), this.#hostKey)) return
    const publicKey = createPublicKey({
      key: { kty: 'OKP', crv: 'X25519', x: String(host.ephemeral) },
      format: 'jwk',
    })
    const shared = diffieHellman({ privateKey: this.#ephemeral.privateKey, publicKey })
    const nonces = [nonce, host.nonce].map(each => Buffer.from(String(each), 'base64url'))
    const salt = createHash('sha256').update(Buffer.concat(nonces)).digest()
    const derive = (info: string, length: number) =>
      Buffer.from(hkdfSync('sha256', shared, salt, info, length))
    this.#channel = {
      sid: derive('velmora-sid-v1', 16).toString('base64url'),
      send: derive('velmora-c2h-v1', 32),
      receive: derive('velmora-h2c-v1', 32),
    }
    const sig = this.#signed('hs-confirm', transcript)
    this.#send(this.#hostId, { kind: 'device_confirm', sig })
  }

  #seal(payload: object): object {
    const counter = this.#sealed++
    const { send } = this.#needChannel()
    const cipher = createCipheriv('aes-256-gcm', send, nonceOf(1, counter)).setAAD(
      this.#bound('c2h', counter),
    )
    const text = Buffer.concat([cipher.update(JSON.stringify(payload)), cipher.final(), cipher.getAuthTag()])
    return { kind: 'msg', dir: 'c2h', counter, ct: text.toString('base64url') }
  }

  #open({ counter, ct }: Fields): Fields {
    const bytes = Buffer.from(String(ct), 'base64url')
    const { receive } = this.#needChannel()
    const cipher = createDecipheriv('aes-256-gcm', receive, nonceOf(2, Number(counter)))
    cipher.setAAD(this.#bound('h2c', Number(counter))).setAuthTag(bytes.subarray(-16))
    return JSON.parse(cipher.update(bytes.subarray(0, -16), undefined, 'utf8') + cipher.final('utf8'))
  }

  #bound(dir: string, counter: number): Buffer {
    const { sid } = this.#needChannel()
    return Buffer.from(canonical({ sid, dir, counter, hostId: this.#hostId, deviceId: this.id }))
  }

  #needChannel(): Channel {
    if (!this.#channel) throw new Error('The phone has no channel yet.')
    return this.#channel
  }

  #signed(label: string, value: object, key = this.keys.privateKey): string {
    return sign(null, Buffer.from(`velmora:${label}:${canonical(value)}`), key).toString('base64url')
  }
}

function isSigned(label: string, value: object, signature: string, key: KeyObject): boolean {
  const text = Buffer.from(`velmora:${label}:${canonical(value)}`)
  return verify(null, text, key, Buffer.from(signature, 'base64url'))
}

export function rawOf(key: KeyObject): string {
  return key.export({ format: 'jwk' }).x ?? ''
}

function nonceOf(direction: number, counter: number): Buffer {
  const nonce = Buffer.alloc(12)
  nonce.writeUInt32BE(direction)
  nonce.writeBigUInt64BE(BigInt(counter), 4)
  return nonce
}

export function canonical(value: unknown): string {
  if (Array.isArray(value)) return `[${value.map(canonical).join(',')}]`
  if (!isFields(value)) return JSON.stringify(value)
  const members = Object.keys(value)
    .filter(key => value[key] !== undefined)
    .sort()
    .map(key => `${JSON.stringify(key)}:${canonical(value[key])}`)
  return `{${members.join(',')}}`
}

function isFields(value: unknown): value is Fields {
  return typeof value === 'object' && value !== null
}
