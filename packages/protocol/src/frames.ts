import type { DevicePermission } from './permissions.ts'

export const PROTOCOL_VERSION = 1

export interface PeerAddress {
  readonly role: 'host' | 'device'
  readonly id: string
}

/** One message through the relay, which reads only where it goes. Times are milliseconds since the epoch. */
export interface Envelope<F extends Frame = Frame> {
  readonly v: typeof PROTOCOL_VERSION
  readonly to: PeerAddress
  readonly from: PeerAddress
  readonly sid?: string
  readonly frame: F
}

export type Frame =
  | { readonly kind: 'pair_request'; readonly request: PairRequest }
  | PairResult
  | DeviceHello
  | HostHello
  | DeviceConfirm
  | SealedMessage
  | { readonly kind: 'error'; readonly message: string; readonly code: string }
  | { readonly kind: 'revoked'; readonly reason: string }
  | { readonly kind: 'approval_required'; readonly hostId: string; readonly hostName: string }
  | { readonly kind: 'approved'; readonly hostId: string }
  | { readonly kind: 'denied'; readonly hostId: string; readonly reason: string }

/** A device asks to be paired, and proves with `mac` that it has read the pairing code. */
export interface PairRequest {
  readonly deviceId: string
  readonly publicKey: string
  readonly name: string
  readonly platform: string
  readonly issuedAt: number
  readonly mac: string
}

export type PairResult =
  | {
      readonly kind: 'pair_result'
      readonly ok: true
      readonly hostId: string
      readonly hostName: string
      readonly permissions: readonly DevicePermission[]
    }
  | { readonly kind: 'pair_result'; readonly ok: false; readonly hostId: string; readonly reason: string }

export interface DeviceHello {
  readonly kind: 'device_hello'
  readonly hostId: string
  readonly deviceId: string
  /** The device's key for this handshake alone. */
  readonly ephemeral: string
  readonly nonce: string
  readonly issuedAt: number
  readonly sig: string
  /** Only from a device that is signed in to the account; unchecked. */
  readonly cert?: unknown
}

export interface HostHello {
  readonly kind: 'host_hello'
  readonly hostId: string
  readonly deviceId: string
  readonly ephemeral: string
  readonly nonce: string
  readonly issuedAt: number
  readonly sig: string
  readonly cert?: unknown
}

export interface DeviceConfirm {
  readonly kind: 'device_confirm'
  readonly sig: string
}

/** From the device to the host, or the other way round. */
export type Direction = 'c2h' | 'h2c'

export interface SealedMessage {
  readonly kind: 'msg'
  readonly dir: Direction
  readonly counter: number
  readonly ct: string
}

export function envelope<F extends Frame>(
  to: PeerAddress,
  from: PeerAddress,
  frame: F,
  sid?: string,
): Envelope<F> {
  return { v: PROTOCOL_VERSION, to, from, ...(sid !== undefined && { sid }), frame }
}
