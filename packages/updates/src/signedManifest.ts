import { importSigningPublicKeyRaw, type SignatureLabel, verifyValue } from '@velmora/protocol'

/** What the download host publishes: a body, and who vouches for it. */
export interface SignedManifest<Body> {
  readonly body: Body
  readonly kid: string
  readonly sig: string
}

export interface TrustedKey {
  readonly kid: string
  /** The 32 bytes of an Ed25519 key, in base64url. */
  readonly publicKey: string
}

export type ManifestCheck<Body> =
  { readonly ok: true; readonly body: Body } | { readonly ok: false; readonly reason: string }

export type Channel = 'stable' | 'beta'

/** What a manifest is checked against. */
export interface Expected {
  readonly channel: Channel
  readonly keys: readonly TrustedKey[]
  /** With their ports, as addresses write them. */
  readonly allowedHosts: readonly string[]
}

/** Whether a trusted key signed the body. Fails when that can't be found out. */
export async function signatureOf(
  label: SignatureLabel,
  { body, kid, sig }: SignedManifest<unknown>,
  keys: readonly TrustedKey[],
): Promise<'valid' | 'wrong' | 'untrusted'> {
  const key = keys.find(trusted => trusted.kid === kid)
  if (!key || !/^[A-Za-z0-9_-]{43}$/.test(key.publicKey)) return 'untrusted'
  return (await verifyValue(await importSigningPublicKeyRaw(key.publicKey), label, body, sig))
    ? 'valid'
    : 'wrong'
}

/** A time in UTC that exists; `Date` would read 30 February as 2 March. */
export function isPublishingTime(value: unknown): value is string {
  if (typeof value !== 'string') return false
  if (!/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d(?:\.\d{1,3})?Z$/.test(value)) return false
  const time = Date.parse(value)
  return !Number.isNaN(time) && new Date(time).toISOString().startsWith(value.slice(0, 10))
}

export function isSha256(value: unknown): value is string {
  return typeof value === 'string' && /^[0-9a-f]{64}$/.test(value)
}

export function isWholeNumber(value: unknown, min: number, max: number): value is number {
  return Number.isSafeInteger(value) && Number(value) >= min && Number(value) <= max
}
