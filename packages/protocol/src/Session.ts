import { concat, fromBase64Url, fromUtf8, toBase64Url, utf8 } from './bytes.ts'
import { canonicalBytes } from './canonical.ts'
import { aesOpen, aesSeal, hkdf, importAesKey, type Key, sha256 } from './crypto.ts'
import type { Direction, SealedMessage } from './frames.ts'

export interface SessionKeys {
  readonly sid: string
  readonly c2h: Key
  readonly h2c: Key
  readonly hostId: string
  readonly deviceId: string
}

const DIRECTION_TAG: Readonly<Record<Direction, number>> = { c2h: 1, h2c: 2 }

/** Both sides derive the same keys from what the handshake gave them. */
export async function deriveKeys(
  shared: Uint8Array<ArrayBuffer>,
  deviceNonce: string,
  hostNonce: string,
  hostId: string,
  deviceId: string,
): Promise<SessionKeys> {
  const salt = await sha256(concat(fromBase64Url(deviceNonce), fromBase64Url(hostNonce)))
  const [c2h, h2c, sid] = await Promise.all([
    hkdf(shared, salt, 'velmora-c2h-v1').then(importAesKey),
    hkdf(shared, salt, 'velmora-h2c-v1').then(importAesKey),
    hkdf(shared, salt, 'velmora-sid-v1', 16).then(toBase64Url),
  ])
  return { sid, c2h, h2c, hostId, deviceId }
}

/** One end of the sealed channel between a host and a device. The relay between them can't read it. */
export class Session {
  readonly #keys: SessionKeys
  readonly #sends: Direction
  #counter = 0

  constructor(keys: SessionKeys, sends: Direction) {
    this.#keys = keys
    this.#sends = sends
  }

  get sid(): string {
    return this.#keys.sid
  }

  async seal(payload: unknown): Promise<SealedMessage> {
    // Taken before anything waits: no two messages may share a nonce.
    const counter = this.#counter++
    const dir = this.#sends
    const plain = utf8(JSON.stringify(payload))
    const ct = await aesSeal(this.#keys[dir], nonceOf(dir, counter), plain, this.#bound(dir, counter))
    return { kind: 'msg', dir, counter, ct }
  }

  /** Fails unless the other end sealed exactly this. Whether it is a repetition, the command in it tells. */
  async open({ dir, counter, ct }: SealedMessage): Promise<unknown> {
    if (dir !== (this.#sends === 'h2c' ? 'c2h' : 'h2c'))
      throw new Error('message direction is not the one this side receives')
    const plain = await aesOpen(this.#keys[dir], nonceOf(dir, counter), ct, this.#bound(dir, counter))
    return JSON.parse(fromUtf8(plain))
  }

  #bound(dir: Direction, counter: number): Uint8Array<ArrayBuffer> {
    const { sid, hostId, deviceId } = this.#keys
    return canonicalBytes({ sid, dir, counter, hostId, deviceId })
  }
}

function nonceOf(dir: Direction, counter: number): Uint8Array<ArrayBuffer> {
  const nonce = new Uint8Array(12)
  const view = new DataView(nonce.buffer)
  view.setUint32(0, DIRECTION_TAG[dir])
  view.setBigUint64(4, BigInt(counter))
  return nonce
}
