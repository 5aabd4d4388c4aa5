import type { Queue } from '@velmora/ground'
import type { HandshakeTranscript, Key, ReplayGuard } from '@velmora/protocol'
import { envelope, type Frame, type PairingToken, type PeerAddress, type Session } from '@velmora/protocol'
import type { DeviceRecord, StoreDeviceRegistry } from '../DeviceRegistry.ts'
import type { HostIdentity } from '../HostIdentity.ts'
import type { RelayTransport } from '../relay/RelayTransport.ts'
import { AnsweredOrders } from './AnsweredOrders.ts'
import type { Newcomer } from './newcomer.ts'
import type { RemoteServiceOptions } from './RemoteApi.ts'

/** An open channel to a device. */
export interface DeviceSession {
  readonly deviceId: string
  readonly session: Session
  readonly replay: ReplayGuard
  /** The device's key, which it can replace: to check signatures, and as the registry has it. */
  key: Key
  publicKey: string
  /** Both ways messages keep their order, however long each takes to be opened or sealed. */
  readonly receiving: Queue
  readonly sending: Queue
  /** The device wants to hear of what happens here. */
  subscribed: boolean
}

/** A channel that waits for the device's confirmation. */
export interface PendingHandshake {
  readonly transcript: HandshakeTranscript
  readonly session: Session
  /** The key by which the device said hello. */
  readonly publicKey: string
}

/** What the owner allows, and for a device of the account who vouched for it. */
type Access = Pick<DeviceRecord, 'permissions' | 'expiresAt' | 'source' | 'accountId' | 'certifiedAt'>

interface Collaborators {
  readonly transport: RelayTransport
  readonly registry: StoreDeviceRegistry
  readonly identity: HostIdentity
  readonly options: RemoteServiceOptions
}

/** Said to a device whose access has ended. */
export const EXPIRED = 'this device’s access has expired; renew it on the computer'
export const REVOKED = 'access was revoked on the host'
const UNKNOWN = 'this device is not paired (or has been removed)'

/** What all parts of the remote host work with: who is connected, and how to answer. */
export class HostContext {
  readonly transport: RelayTransport
  readonly registry: StoreDeviceRegistry
  readonly identity: HostIdentity
  readonly options: RemoteServiceOptions
  readonly orders: AnsweredOrders
  /** By device id, as are the pending ones. */
  readonly sessions = new Map<string, DeviceSession>()
  readonly handshakes = new Map<string, PendingHandshake>()
  /** While the host takes new devices. */
  pairingToken: PairingToken | undefined
  /** The one by which the last new device came. */
  usedToken: PairingToken | undefined

  constructor({ transport, registry, identity, options }: Collaborators) {
    this.transport = transport
    this.registry = registry
    this.identity = identity
    this.options = options
    this.orders = new AnsweredOrders(registry.store, () => this.now())
  }

  get hostId(): string {
    return this.identity.hostId
  }

  now(): number {
    return this.options.now?.() ?? Date.now()
  }

  nowIso(): string {
    return new Date(this.now()).toISOString()
  }

  reply(to: PeerAddress, frame: Frame): void {
    this.transport.send(envelope(to, { role: 'host', id: this.hostId }, frame))
  }

  tell(deviceId: string, frame: Frame): void {
    this.reply({ role: 'device', id: deviceId }, frame)
  }

  /** What is said first arrives first: a device takes the last word on a task for how it stands. */
  async replySealed(to: PeerAddress, { session, sending }: DeviceSession, payload: object): Promise<void> {
    const sealed = session.seal(payload)
    await Promise.all([sealed, sending.run(async () => this.reply(to, await sealed))])
  }

  /** From then on a device can ask how things stand here. */
  async sayReady(channel: DeviceSession): Promise<void> {
    const data = { ready: true, presence: this.options.presence() }
    await this.replySealed({ role: 'device', id: channel.deviceId }, channel, { topic: 'status', data })
  }

  refuse(to: PeerAddress, code: string, message: string): void {
    this.reply(to, { kind: 'error', message, code })
  }

  /** Why a device has no access; nothing while it has. */
  whyNotLive(device: DeviceRecord | undefined): string | undefined {
    if (!device || device.revoked) return UNKNOWN
    return device.expiresAt !== null && Date.parse(device.expiresAt) <= this.now() ? EXPIRED : undefined
  }

  /** The record of a device that may use this channel now; none once it lost its access, or has another key. */
  deviceOf({ deviceId, publicKey }: DeviceSession): DeviceRecord | undefined {
    // What came before the host was stopped can still be waiting for its turn.
    if (!this.sessions.has(deviceId)) return undefined
    const device = this.registry.get(deviceId)
    return this.whyNotLive(device) || device?.publicKey !== publicKey ? undefined : device
  }

  /** Gives a device access. One whose key changes loses the channel that the old key opened. */
  admit(newcomer: Newcomer, access: Access): void {
    const { id, publicKey } = newcomer
    if (this.registry.get(id)?.publicKey !== publicKey) {
      this.sessions.delete(id)
      this.handshakes.delete(id)
    }
    const pairedAt = this.nowIso()
    this.registry.add({ ...newcomer, ...access, pairedAt, lastSeenAt: null, revoked: false })
    this.devicesChanged()
  }

  /** Ends a device's channel, and says why. */
  drop(deviceId: string, reason: string): void {
    this.sessions.delete(deviceId)
    this.handshakes.delete(deviceId)
    this.tell(deviceId, { kind: 'revoked', reason })
  }

  devicesChanged(): void {
    this.sendPolicy()
    try {
      this.options.onDevicesChanged?.()
    } catch {
      // A follower's own fault must not keep a device from its answer.
    }
  }

  /** Tells the relay whom to let through. */
  sendPolicy(): void {
    if (!this.transport.connected) return
    const paired = this.registry.list().filter(({ revoked, source }) => !revoked && source !== 'account')
    const until = this.pairingToken?.expiresAt ?? 0
    this.transport.sendControl({
      t: 'room_policy',
      legacyDevices: paired.map(({ id }) => id),
      pairingUntil: until > this.now() ? until : null,
    })
  }
}
