import { fromBase64Url, randomBytes, timingSafeEqual, toBase64Url, utf8 } from './bytes.ts'
import { canonicalBytes } from './canonical.ts'
import { hmac } from './crypto.ts'
import { type PairRequest, PROTOCOL_VERSION } from './frames.ts'
import { isNear } from './handshake.ts'
import { pairingCode } from './pairingCode.ts'

export const DEFAULT_PAIRING_TTL_MS = 300_000

/** What a new device has to know; whoever holds it can ask to be paired. */
export interface PairingToken {
  readonly v: typeof PROTOCOL_VERSION
  readonly relayUrl: string
  readonly hostId: string
  readonly accountId: string
  readonly hostPublicKey: string
  readonly secret: string
  readonly expiresAt: number
}

interface PairingOffer extends Pick<PairingToken, 'relayUrl' | 'hostId' | 'accountId' | 'hostPublicKey'> {
  readonly now: number
  readonly ttlMs?: number
}

export function buildPairingToken({
  now,
  ttlMs = DEFAULT_PAIRING_TTL_MS,
  ...host
}: PairingOffer): PairingToken {
  return {
    ...host,
    v: PROTOCOL_VERSION,
    secret: toBase64Url(randomBytes(32)),
    expiresAt: now + ttlMs,
  }
}

/** The one-time pairing code that the user copies to the device. */
export function encodePairingToken(token: PairingToken): string {
  return toBase64Url(canonicalBytes(token))
}

export type PairCheck =
  /** `code` is what both screens show for the user to compare. */
  { readonly ok: true; readonly code: string } | { readonly ok: false; readonly reason: string }

export async function verifyPairRequest(
  token: PairingToken,
  request: PairRequest,
  now: number,
): Promise<PairCheck> {
  const { deviceId, publicKey, name, platform, issuedAt, mac } = request
  if (now > token.expiresAt) return { ok: false, reason: 'the pairing code has expired' }
  if (!isNear(issuedAt, now, DEFAULT_PAIRING_TTL_MS))
    return { ok: false, reason: 'the request timestamp is out of range' }
  const named = canonicalBytes({ deviceId, publicKey, name, platform, issuedAt })
  const expected = await hmac(fromBase64Url(token.secret), named)
  if (!timingSafeEqual(utf8(expected), utf8(String(mac))))
    return { ok: false, reason: 'the request is not authenticated by the pairing code' }
  return { ok: true, code: await pairingCode(token.hostPublicKey, publicKey) }
}
