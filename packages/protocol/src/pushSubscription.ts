import { isRecord } from '@velmora/ground/json'
import { fromBase64Url } from './bytes.ts'

/** Where a browser takes notifications, and the keys for them. */
export interface PushSubscription {
  readonly endpoint: string
  readonly keys: PushKeys
}

export interface PushKeys {
  readonly p256dh: string
  readonly auth: string
}

/** Those of Google (the second is its older address), Mozilla, Apple and Microsoft; each with its subdomains. */
export const KNOWN_PUSH_HOSTS: readonly string[] = [
  'fcm.googleapis.com',
  'android.googleapis.com',
  'push.services.mozilla.com',
  'push.apple.com',
  'notify.windows.com',
]

const MAX_ENDPOINT = 2048

/** This computer sends requests to no other address that a device names. Extra origins are taken as they are. */
export function isAllowedPushEndpoint(endpoint: string, extraOrigins: readonly string[] = []): boolean {
  const address = URL.parse(endpoint)
  if (!address) return false
  if (extraOrigins.includes(address.origin)) return true
  const { protocol, username, password, port, hostname } = address
  if (protocol !== 'https:' || username || password || port) return false
  return KNOWN_PUSH_HOSTS.some(host => hostname === host || hostname.endsWith(`.${host}`))
}

/** The subscription with nothing else in it; fails with a sentence for the device. */
export function validatePushSubscription(
  value: unknown,
  extraOrigins: readonly string[] = [],
): PushSubscription {
  const { endpoint, keys } = isRecord(value) ? value : {}
  const { p256dh, auth } = isRecord(keys) ? keys : {}
  if (typeof endpoint !== 'string' || typeof p256dh !== 'string' || typeof auth !== 'string')
    throw new Error('the push subscription is incomplete')
  if (endpoint.length > MAX_ENDPOINT) throw new Error('the push endpoint is too long')
  if (!isAllowedPushEndpoint(endpoint, extraOrigins))
    throw new Error('the push endpoint is not a known browser push service')
  if (!browserKey(p256dh)) throw new Error('the push subscription key is invalid')
  if (!browserSecret(auth)) throw new Error('the push subscription secret is invalid')
  return { endpoint, keys: { p256dh, auth } }
}

/** The bytes of an uncompressed P-256 point, unless the text is none. */
export function browserKey(p256dh: string): Uint8Array<ArrayBuffer> | undefined {
  const key = bytesOf(p256dh)
  return key?.length === 65 && key[0] === 4 ? key : undefined
}

export function browserSecret(auth: string): Uint8Array<ArrayBuffer> | undefined {
  const secret = bytesOf(auth)
  return secret && secret.length >= 16 ? secret : undefined
}

function bytesOf(text: string): Uint8Array<ArrayBuffer> | undefined {
  try {
    return fromBase64Url(text)
  } catch {
    return undefined
  }
}
