import type { NewsKind, TaskEngine } from '@velmora/core'
import type { Approval, EngineEvent, Task } from '@velmora/core/types'
import type {
  CertificateBody,
  DeviceCertificate,
  DevicePermission,
  IssuingKey,
  RevocationBody,
} from '@velmora/protocol'
import type { OpenRequests } from '../push/OpenRequests.ts'
import type { PushSender } from '../push/PushSender.ts'

/** The engine's operations that devices reach. */
export type RemoteApi = Pick<
  TaskEngine,
  | 'atomic'
  | 'createTask'
  | 'startTask'
  | 'pauseTask'
  | 'resumeTask'
  | 'cancelTask'
  | 'answerClarification'
  | 'decideApproval'
  | 'stopAll'
  | 'setAutomationEnabled'
  | 'listTasks'
  | 'listPendingApprovals'
  | 'subscribe'
>

/** The forms in which records leave this computer: redacted, and without what only the model needs. */
export interface RemoteViews {
  task(task: Task): unknown
  approval(approval: Approval): unknown
  event(event: EngineEvent): unknown
}

export type Presence = 'online' | 'busy' | 'automation_off'

/** A device that knows the pairing code waits for the user to compare the codes on both screens. */
export interface PairingPrompt {
  readonly deviceId: string
  readonly name: string
  readonly platform: string
  readonly code: string
  confirm(permissions: readonly DevicePermission[], expiresAt: string | null): void
  reject(): void
}

/** A device of the user's account asks to be let in. */
export interface DeviceApprovalPrompt {
  readonly deviceId: string
  readonly name: string
  readonly platform: string
  readonly fingerprint: string
  /** The device is known here, with another key. */
  readonly keyChanged: boolean
  approve(permissions: readonly DevicePermission[]): void
  deny(): void
}

/** What the account says of the user's devices; everything as it stands at the call. */
export interface AccountTrust {
  accountId(): string | undefined
  hostCert(): DeviceCertificate | undefined
  caKeys(): readonly IssuingKey[]
  isRevoked(accountId: string, deviceId: string, issuedAt: CertificateBody['issuedAt']): boolean
  noteRevocation(body: RevocationBody): void
  requestApproval(prompt: DeviceApprovalPrompt): void
}

export interface RemoteServiceOptions {
  readonly presence: () => Presence
  readonly views: RemoteViews
  /** Without it no device can be paired. */
  readonly onPairing?: (prompt: PairingPrompt) => void
  readonly pushSender: () => PushSender | undefined
  readonly pushAllow?: (kind: NewsKind, taskId: string) => boolean
  readonly pushExtraOrigins?: readonly string[]
  /** What devices could not be told of is only told later when these are kept from one host to the next. */
  readonly requests?: OpenRequests
  readonly onDevicesChanged?: () => void
  readonly log?: (message: string) => void
  /** Only while this computer belongs to an account. */
  readonly account?: AccountTrust
  readonly now?: () => number
}
