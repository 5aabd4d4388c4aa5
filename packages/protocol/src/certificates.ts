import { isRecord } from '@velmora/ground/json'
import { fromBase64Url, toBase64Url } from './bytes.ts'
import {
  importSigningPublicKeyRaw,
  type Key,
  type SignatureLabel,
  sha256,
  signValue,
  verifyValue,
} from './crypto.ts'

export const CERT_LIFETIME_MS = 86_400_000
/** A holder renews its certificate once no more than this is left of it. */
export const CERT_RENEW_BEFORE_MS = 43_200_000
export const CERT_SKEW_MS = 300_000

/** A computer that can be controlled, or a device that controls. */
export type DeviceKind = 'host' | 'remote'

/** The account's word that a key belongs to one of its devices. */
export interface DeviceCertificate {
  readonly body: CertificateBody
  readonly sig: string
}

export interface CertificateBody {
  readonly v: 1
  readonly kid: string
  readonly accountId: string
  readonly deviceId: string
  readonly kind: DeviceKind
  readonly publicKey: string
  readonly issuedAt: number
  readonly expiresAt: number
  readonly name: string
  readonly platform: string
}

/** The account's word that a device was removed: its certificates up to `revokedAt` are void. */
export interface RevocationBody {
  readonly v: 1
  readonly type: 'device_revoked'
  readonly kid: string
  readonly accountId: string
  readonly deviceId: string
  readonly revokedAt: number
  readonly kind: DeviceKind
}

export interface RevocationStatement {
  readonly body: RevocationBody
  readonly sig: string
}

/** A key by which the account service signs. */
export interface IssuingKey {
  readonly kid: string
  readonly publicKey: string
}

export type CertificateCheck =
  { readonly ok: true; readonly body: CertificateBody } | { readonly ok: false; readonly reason: string }

type Expectations = Partial<Pick<CertificateBody, 'accountId' | 'deviceId' | 'kind' | 'publicKey'>>

export async function verifyCertificate(
  certificate: unknown,
  keys: readonly IssuingKey[],
  now: number,
  expected: Expectations = {},
): Promise<CertificateCheck> {
  const { body, sig } = signedBody(certificate) ?? {}
  if (!body || sig === undefined) return refused('not a certificate')
  if (!isCertificateBody(body)) return refused('malformed certificate')
  if (now + CERT_SKEW_MS < body.issuedAt) return refused('certificate not yet valid')
  if (now > body.expiresAt + CERT_SKEW_MS) return refused('certificate expired')
  const differs = (field: keyof Expectations) =>
    expected[field] !== undefined && expected[field] !== body[field]
  if (differs('accountId')) return refused('certificate is for another account')
  if (differs('deviceId')) return refused('certificate is for another device')
  if (differs('kind')) return refused(`certificate is not for a ${expected.kind}`)
  if (differs('publicKey')) return refused('certificate is for another key')
  const key = keys.find(({ kid }) => kid === body.kid)
  if (!key) return refused('unknown issuing key')
  if (!(await issuedBy(key, 'device-cert', body, sig))) return refused('certificate signature invalid')
  return { ok: true, body }
}

/** Gives nothing for whatever is no valid statement. Whom it concerns is the caller's to judge. */
export async function verifyRevocation(
  statement: unknown,
  keys: readonly IssuingKey[],
): Promise<RevocationBody | undefined> {
  const { body, sig } = signedBody(statement) ?? {}
  if (!body || sig === undefined || !isRevocationBody(body)) return undefined
  const key = keys.find(({ kid }) => kid === body.kid)
  return key && (await issuedBy(key, 'device-revocation', body, sig)) ? body : undefined
}

export interface EnrollProof {
  readonly purpose: 'enroll' | 'renew'
  /** The account service's challenge. */
  readonly nonce: string
  readonly accountId: string
  readonly deviceId: string
  readonly publicKey: string
  readonly kind: DeviceKind
}

export function signEnrollProof(privateKey: Key, proof: EnrollProof): Promise<string> {
  const { purpose, nonce, accountId, deviceId, publicKey, kind } = proof
  const signed = { purpose, nonce, accountId, deviceId, publicKey, kind }
  return signValue(privateKey, `device-${purpose}`, signed)
}

/** A key as a person can compare it, in the form XXXX-XXXX-XXXX. */
export async function keyFingerprint(publicKey: string): Promise<string> {
  const digest = toBase64Url(await sha256(fromBase64Url(publicKey)))
  const symbols = digest.replace(/[-_]/g, '').toUpperCase()
  return [0, 4, 8].map(at => symbols.slice(at, at + 4)).join('-')
}

const IDENTIFIER = /^[A-Za-z0-9_.:-]{1,128}$/
const KEY = /^[A-Za-z0-9_-]{43}$/

/** The ids by which accounts and devices are known to each other. */
export function isPeerId(id: unknown): id is string {
  return typeof id === 'string' && IDENTIFIER.test(id)
}

function isRawKey(key: unknown): key is string {
  return typeof key === 'string' && KEY.test(key)
}

type Fields = Readonly<Record<string, unknown>>

function signedBody(value: unknown): { readonly body: Fields; readonly sig: string } | undefined {
  if (!isRecord(value) || typeof value.sig !== 'string') return undefined
  return isRecord(value.body) && value.body.v === 1 ? { body: value.body, sig: value.sig } : undefined
}

function isCertificateBody(body: Fields): body is Fields & CertificateBody {
  const { accountId, deviceId, kind, publicKey, issuedAt, expiresAt } = body
  return (
    isPeerId(accountId) &&
    isPeerId(deviceId) &&
    (kind === 'host' || kind === 'remote') &&
    isRawKey(publicKey) &&
    isTime(issuedAt) &&
    isTime(expiresAt) &&
    expiresAt - issuedAt <= CERT_LIFETIME_MS + CERT_SKEW_MS
  )
}

function isRevocationBody(body: Fields): body is Fields & RevocationBody {
  const { type, accountId, deviceId, revokedAt } = body
  return type === 'device_revoked' && isPeerId(accountId) && isPeerId(deviceId) && isTime(revokedAt)
}

function isTime(time: unknown): time is number {
  return typeof time === 'number' && Number.isFinite(time)
}

/** An unreadable key or signature vouches for nothing. */
async function issuedBy(key: IssuingKey, label: SignatureLabel, body: object, sig: string): Promise<boolean> {
  try {
    return await verifyValue(await importSigningPublicKeyRaw(key.publicKey), label, body, sig)
  } catch {
    return false
  }
}

function refused(reason: string): CertificateCheck {
  return { ok: false, reason }
}
