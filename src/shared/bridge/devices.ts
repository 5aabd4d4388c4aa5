import type { DevicePermission } from '@velmora/protocol/types'

export const PUSH_MODES = ['direct', 'relay', 'off'] as const
export type PushMode = (typeof PUSH_MODES)[number]

/** Whether the user's devices can reach this computer, and how. */
export interface RemoteStatus {
  readonly relayUrl: string | null
  /** The address can't be changed in this run. */
  readonly relayFromEnv: boolean
  readonly running: boolean
  readonly online: boolean
  /** Why it could not start. */
  readonly problem: string | null
  /** Why the relay can't be reached; that is tried again and again. */
  readonly unreachable: string | null
  readonly pinSet: boolean
  readonly push: {
    readonly mode: PushMode
    readonly modeFromEnv: boolean
    readonly contact: string | null
    readonly ready: boolean
    readonly problem: string | null
  }
  /** A new device can be paired until then. */
  readonly pairing: { readonly expiresAt: string } | null
}

/** A device that was paired, or that the owner let in from the account. */
export interface DeviceView {
  readonly id: string
  readonly name: string
  readonly platform: string
  readonly source: 'account' | 'pairing'
  readonly permissions: readonly DevicePermission[]
  readonly pairedAt: string
  readonly lastSeenAt: string | null
  readonly expiresAt: string | null
  readonly expired: boolean
  readonly revoked: boolean
  /** The owner's switch on this computer. */
  readonly notificationsAllowed: boolean
  /** What the device itself asked for. */
  readonly notifications: {
    readonly topics: readonly string[]
    readonly details: boolean
    readonly since: string
    readonly lastSentAt: string | null
    readonly lastError: string | null
  } | null
  readonly keyRotatedAt: string | null
}

/** A device of the user's account that waits to be let in. */
export interface DeviceApprovalView {
  readonly deviceId: string
  readonly name: string
  readonly platform: string
  readonly fingerprint: string
  readonly keyChanged: boolean
  readonly askedAt: string
}

export interface PairingStart {
  readonly code: string
  readonly expiresAt: string
  /** The code is on the clipboard, unless that took nothing. */
  readonly copied: boolean
}

export interface DeviceMethods {
  getRemoteStatus(): Promise<RemoteStatus>
  setRelayUrl(url: string | null): Promise<RemoteStatus>
  setRemotePin(pin: string | null): Promise<RemoteStatus>
  setPushSender(mode: PushMode, contact: string | null): Promise<RemoteStatus>
  startPairing(): Promise<PairingStart>
  cancelPairing(): Promise<void>
  listDevices(): Promise<readonly DeviceView[]>
  renameDevice(id: string, name: string): Promise<readonly DeviceView[]>
  setDevicePermissions(id: string, permissions: readonly DevicePermission[]): Promise<readonly DeviceView[]>
  setDeviceNotifications(id: string, enabled: boolean): Promise<readonly DeviceView[]>
  /** The access ends that many days from now, or never. */
  setDeviceExpiry(id: string, days: number | null): Promise<readonly DeviceView[]>
  revokeDevice(id: string): Promise<readonly DeviceView[]>
  removeDevice(id: string): Promise<readonly DeviceView[]>
  testDeviceNotification(id: string): Promise<{ readonly ok: boolean; readonly error?: string }>
  listDeviceApprovals(): Promise<readonly DeviceApprovalView[]>
  answerDeviceApproval(id: string, allow: boolean): Promise<readonly DeviceApprovalView[]>
}
