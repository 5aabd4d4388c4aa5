import { webcrypto } from 'node:crypto'
import { concat, fromBase64Url, toBase64Url, utf8 } from './bytes.ts'
import { canonicalBytes } from './canonical.ts'

/** The system's cryptography in the few forms that the protocol uses, so that another library can take its place. */
const { subtle } = webcrypto

export type Key = webcrypto.CryptoKey
export type KeyPair = webcrypto.CryptoKeyPair
type Bytes = Uint8Array<ArrayBuffer>

/** A key pair as it is stored. */
export interface StoredKeyPair {
  readonly publicKey: webcrypto.JsonWebKey
  readonly privateKey: webcrypto.JsonWebKey
}

/** What a signature is for. Its label is signed too, so no signature passes for one of another purpose. */
export type SignatureLabel =
  | 'hs-device'
  | 'hs-host'
  | 'hs-confirm'
  | 'command'
  | 'rotate-key'
  | 'device-cert'
  | 'device-revocation'
  | 'device-enroll'
  | 'device-renew'
  | 'node-request'
  | 'node-agreement-key'
  | 'release-manifest'
  | 'ui-bundle'

const SIGNING = 'Ed25519'
const AGREEMENT = 'X25519'

export async function generateSigningKeyPair(): Promise<KeyPair> {
  return keyPair(await subtle.generateKey(SIGNING, true, ['sign', 'verify']))
}

export async function exportKeyPair({ publicKey, privateKey }: KeyPair): Promise<StoredKeyPair> {
  const [stored, secret] = await Promise.all([
    subtle.exportKey('jwk', publicKey),
    subtle.exportKey('jwk', privateKey),
  ])
  return { publicKey: stored, privateKey: secret }
}

export function importSigningPublicKey(key: webcrypto.JsonWebKey): Promise<Key> {
  return subtle.importKey('jwk', key, SIGNING, true, ['verify'])
}

export function importSigningPrivateKey(key: webcrypto.JsonWebKey): Promise<Key> {
  return subtle.importKey('jwk', key, SIGNING, true, ['sign'])
}

export async function publicKeyRaw(key: Key): Promise<string> {
  return toBase64Url(new Uint8Array(await subtle.exportKey('raw', key)))
}

/** Fails when the text is no such key. */
export async function importSigningPublicKeyRaw(raw: string): Promise<Key> {
  return subtle.importKey('raw', fromBase64Url(raw), SIGNING, true, ['verify'])
}

export async function sign(privateKey: Key, bytes: Bytes): Promise<string> {
  return toBase64Url(new Uint8Array(await subtle.sign(SIGNING, privateKey, bytes)))
}

/** False for whatever is no valid signature, also for text that is none at all. */
export async function verify(publicKey: Key, signature: string, bytes: Bytes): Promise<boolean> {
  try {
    return await subtle.verify(SIGNING, publicKey, fromBase64Url(signature), bytes)
  } catch {
    return false
  }
}

export async function signValue(privateKey: Key, label: SignatureLabel, value: unknown): Promise<string> {
  return sign(privateKey, signedBytes(label, value))
}

/** Fails, instead of giving false, for a value that has no canonical form. */
export async function verifyValue(
  publicKey: Key,
  label: SignatureLabel,
  value: unknown,
  signature: string,
): Promise<boolean> {
  return verify(publicKey, signature, signedBytes(label, value))
}

function signedBytes(label: SignatureLabel, value: unknown): Bytes {
  return concat(utf8(`velmora:${label}:`), canonicalBytes(value))
}

export async function generateAgreementKeyPair(): Promise<KeyPair> {
  return keyPair(await subtle.generateKey(AGREEMENT, true, ['deriveBits']))
}

export function agreementPublicRaw(key: Key): Promise<string> {
  return publicKeyRaw(key)
}

/** Fails when the text is no such key. */
export async function importAgreementPublicRaw(raw: string): Promise<Key> {
  return subtle.importKey('raw', fromBase64Url(raw), AGREEMENT, true, [])
}

export async function deriveShared(ownPrivate: Key, peerPublic: Key): Promise<Bytes> {
  return new Uint8Array(await subtle.deriveBits({ name: AGREEMENT, public: peerPublic }, ownPrivate, 256))
}

export async function hkdf(secret: Bytes, salt: Bytes, info: string | Bytes, length = 32): Promise<Bytes> {
  const key = await subtle.importKey('raw', secret, 'HKDF', false, ['deriveBits'])
  const rule = { name: 'HKDF', hash: 'SHA-256', salt, info: typeof info === 'string' ? utf8(info) : info }
  return new Uint8Array(await subtle.deriveBits(rule, key, length * 8))
}

export function importAesKey(raw: Bytes): Promise<Key> {
  return subtle.importKey('raw', raw, 'AES-GCM', false, ['encrypt', 'decrypt'])
}

export async function aesSeal(key: Key, nonce: Bytes, plain: Bytes, additional: Bytes): Promise<string> {
  const rule = { name: 'AES-GCM', iv: nonce, additionalData: additional }
  return toBase64Url(new Uint8Array(await subtle.encrypt(rule, key, plain)))
}

/** Fails unless key, nonce, text and additional data are the ones that were sealed. */
export async function aesOpen(key: Key, nonce: Bytes, sealed: string, additional: Bytes): Promise<Bytes> {
  const rule = { name: 'AES-GCM', iv: nonce, additionalData: additional }
  return new Uint8Array(await subtle.decrypt(rule, key, fromBase64Url(sealed)))
}

export async function hmac(secret: Bytes, bytes: Bytes): Promise<string> {
  const key = await subtle.importKey('raw', secret, { name: 'HMAC', hash: 'SHA-256' }, false, ['sign'])
  return toBase64Url(new Uint8Array(await subtle.sign('HMAC', key, bytes)))
}

export async function sha256(bytes: Bytes): Promise<Bytes> {
  return new Uint8Array(await subtle.digest('SHA-256', bytes))
}

function keyPair(made: Key | KeyPair): KeyPair {
  if ('publicKey' in made) return made
  throw new Error('The system made no key pair.')
}
