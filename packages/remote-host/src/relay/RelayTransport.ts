import type { Envelope } from '@velmora/protocol'
import type { RelayPush } from '../push/PushSender.ts'

/** What the relay itself says to this computer; the content is unchecked. */
export interface RelayNotice {
  readonly t: 'revocation' | 'cert_ok'
  readonly revocation?: unknown
}

/** What this computer says to the relay itself. */
export type RelayOrder =
  | {
      readonly t: 'room_policy'
      /** Devices that were paired by a code; the relay lets them in without a certificate. */
      readonly legacyDevices: readonly string[]
      readonly pairingUntil: number | null
    }
  /** The account's statement as it came; the relay checks it too. */
  | { readonly t: 'revocation'; readonly revocation: unknown }

/** The one way between this computer and the devices that reach it from afar. */
export interface RelayTransport extends RelayPush {
  /** Whether the relay has accepted this computer and the connection stands. */
  readonly connected: boolean
  /** Done at the first registration, however late; fails when the relay refuses, or `close` comes first. */
  connect(): Promise<void>
  /** Shows the relay this computer's present certificate. The devices' channels outlast it. */
  registerAnew(): void
  /** Dropped when there is no connection: devices ask again. */
  send(envelope: Envelope): void
  sendControl(order: RelayOrder): void
  /** Each of the three has one listener; a later one takes its place. */
  onFrame(listener: (envelope: unknown) => void): void
  onStatus(listener: (connected: boolean) => void): void
  onControl(listener: (notice: RelayNotice) => void): void
  close(): void
}
