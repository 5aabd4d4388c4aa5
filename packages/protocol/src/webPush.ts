import { webcrypto } from 'node:crypto'
import { concat, randomBytes, toBase64Url, utf8 } from './bytes.ts'
import type { Key, KeyPair } from './crypto.ts'
import { hkdf } from './crypto.ts'
import { browserKey, browserSecret, type PushKeys } from './pushSubscription.ts'

const { subtle } = webcrypto
type Bytes = Uint8Array<ArrayBuffer>

/** In bytes. Push services take no more in one message. */
export const MAX_PUSH_PLAINTEXT = 3000
const RECORD_SIZE = 4096

const AGREEMENT = { name: 'ECDH', namedCurve: 'P-256' }
const SIGNING = { name: 'ECDSA', namedCurve: 'P-256' }

interface Fixed {
  readonly serverKey: KeyPair
  readonly salt: Bytes
}

/** Seals a message so that only the subscribed browser can read it. `fixed` makes the result repeatable. */
export async function encryptPushPayload(
  { p256dh, auth }: PushKeys,
  plaintext: Bytes,
  fixed?: Fixed,
): Promise<Bytes> {
  if (plaintext.length > MAX_PUSH_PLAINTEXT)
    throw new Error(`push payload too large (${plaintext.length} > ${MAX_PUSH_PLAINTEXT} bytes)`)
  const browser = browserKey(p256dh)
  if (!browser) throw new Error('the subscription key is not an uncompressed P-256 point')
  const secret = browserSecret(auth)
  if (!secret) throw new Error('the subscription auth secret is too short')

  const server = fixed?.serverKey ?? (await generateKeyPair(AGREEMENT, ['deriveBits']))
  const salt = fixed?.salt ?? randomBytes(16)
  const serverKey = new Uint8Array(await subtle.exportKey('raw', server.publicKey))
  const peer = await subtle.importKey('raw', browser, AGREEMENT, true, [])
  const shared = await subtle.deriveBits({ name: 'ECDH', public: peer }, server.privateKey, 256)

  const about = concat(utf8('WebPush: info\0'), browser, serverKey)
  const material = await hkdf(new Uint8Array(shared), secret, about)
  const [key, nonce] = await Promise.all([
    hkdf(material, salt, 'Content-Encoding: aes128gcm\0', 16),
    hkdf(material, salt, 'Content-Encoding: nonce\0', 12),
  ])
  const aes = await subtle.importKey('raw', key, 'AES-GCM', false, ['encrypt'])
  // The last byte says that no further record follows.
  const record = concat(plaintext, new Uint8Array([2]))
  const sealed = await subtle.encrypt({ name: 'AES-GCM', iv: nonce }, aes, record)
  return concat(salt, header(serverKey.length), serverKey, new Uint8Array(sealed))
}

/** By which a push service knows the sender; devices name the public key when they subscribe. */
export interface VapidKeys {
  readonly publicKey: string
  readonly privateKey: webcrypto.JsonWebKey
}

export async function generateVapidKeys(): Promise<VapidKeys> {
  const { publicKey, privateKey } = await generateKeyPair(SIGNING, ['sign', 'verify'])
  return {
    publicKey: toBase64Url(new Uint8Array(await subtle.exportKey('raw', publicKey))),
    privateKey: await subtle.exportKey('jwk', privateKey),
  }
}

const MAX_LIFETIME_SECONDS = 86_400

/** The value of the Authorization header for a message to that endpoint. The subject is where its sender is reached. */
export async function vapidAuthorization(
  endpoint: string,
  { publicKey, privateKey }: VapidKeys,
  subject: string,
  now: number,
  lifetimeSeconds = 43_200,
): Promise<string> {
  const claims = {
    aud: new URL(endpoint).origin,
    exp: Math.floor(now / 1000) + Math.min(lifetimeSeconds, MAX_LIFETIME_SECONDS),
    sub: subject,
  }
  const parts = [{ typ: 'JWT', alg: 'ES256' }, claims].map(part => toBase64Url(utf8(JSON.stringify(part))))
  const signed = parts.join('.')
  const { key_ops: _, alg: __, ext: ___, ...stored } = privateKey
  const key = await subtle.importKey('jwk', stored, SIGNING, false, ['sign'])
  const signature = await subtle.sign({ name: 'ECDSA', hash: 'SHA-256' }, key, utf8(signed))
  return `vapid t=${signed}.${toBase64Url(new Uint8Array(signature))}, k=${publicKey}`
}

/** The record's size and the length of the key that follows. */
function header(keyLength: number): Bytes {
  const bytes = new Uint8Array(5)
  const view = new DataView(bytes.buffer)
  view.setUint32(0, RECORD_SIZE)
  view.setUint8(4, keyLength)
  return bytes
}

async function generateKeyPair(
  rule: webcrypto.EcKeyGenParams,
  uses: readonly webcrypto.KeyUsage[],
): Promise<KeyPair> {
  const made: Key | KeyPair = await subtle.generateKey(rule, true, uses)
  if ('publicKey' in made) return made
  throw new Error('The system made no key pair.')
}
