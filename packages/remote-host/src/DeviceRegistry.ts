import type { SqliteStore } from '@velmora/core'
import { isRecord, type JsonRecord } from '@velmora/ground'
import type { DevicePermission, PushSubscription, RevocationBody } from '@velmora/protocol'
import { DEVICE_LIMITS } from './deviceLimits.ts'

export type PushTopic = 'approvals' | 'progress' | 'outcomes'

/** How a device is told of what happens here. */
export interface DevicePush {
  readonly subscription: PushSubscription
  readonly topics: readonly PushTopic[]
  /** Notifications may name what a task is about. */
  readonly details: boolean
  readonly since: string
  readonly lastSentAt: string | null
  readonly lastError: string | null
}

/** A device that was paired, or that the owner let in from the account. */
export interface DeviceRecord {
  readonly id: string
  readonly name: string
  readonly platform: string
  readonly publicKey: string
  readonly permissions: readonly DevicePermission[]
  readonly pairedAt: string
  readonly lastSeenAt: string | null
  /** Its access has no end when this is null. */
  readonly expiresAt: string | null
  /** Kept so that the device can be told why it gets no answer. */
  readonly revoked: boolean
  readonly source?: 'account'
  readonly accountId?: string
  /** When the account issued the certificate by which the device was let in; a removal before that is past. */
  readonly certifiedAt?: number
  /** The owner's switch; only false turns notifications off. */
  readonly notifications?: boolean
  readonly push?: DevicePush | null
  readonly keyRotatedAt?: string
}

const DEVICES_SETTING = 'remote.devices'

type DeviceStore = Pick<
  SqliteStore,
  'getSetting' | 'setSetting' | 'deviceOrder' | 'keepDeviceOrder' | 'forgetDeviceOrders'
>

/** The paired devices, in the order in which they came. It keeps nothing in memory, so all registries agree. */
export class StoreDeviceRegistry {
  readonly store: DeviceStore

  constructor(store: DeviceStore) {
    this.store = store
  }

  list(): readonly DeviceRecord[] {
    const stored = this.store.getSetting(DEVICES_SETTING)
    return Array.isArray(stored) ? stored.filter(isDevice) : []
  }

  get(id: string): DeviceRecord | undefined {
    return this.list().find(device => device.id === id)
  }

  /** Takes the place of a device with the same id. */
  add(device: DeviceRecord): void {
    this.#save([...this.list().filter(({ id }) => id !== device.id), device])
  }

  remove(id: string): void {
    this.#save(this.list().filter(device => device.id !== id))
    this.store.forgetDeviceOrders(id)
  }

  update(id: string, fields: Partial<Omit<DeviceRecord, 'id'>>): void {
    this.#save(this.list().map(device => (device.id === id ? { ...device, ...fields } : device)))
  }

  setPermissions(id: string, permissions: readonly DevicePermission[]): void {
    this.update(id, { permissions })
  }

  rename(id: string, name: string): void {
    this.update(id, { name: name.slice(0, DEVICE_LIMITS.name) })
  }

  revoke(id: string): void {
    this.update(id, { revoked: true })
  }

  touch(id: string, time: string): void {
    this.update(id, { lastSeenAt: time })
  }

  #save(devices: readonly DeviceRecord[]): void {
    this.store.setSetting(DEVICES_SETTING, devices.map(asJson))
  }
}

/** Whether the account's word that a device was removed still counts: it may have come back to the account since. */
export function isRemovedBy(
  device: DeviceRecord | undefined,
  { revokedAt }: Pick<RevocationBody, 'revokedAt'>,
): device is DeviceRecord {
  return device?.source === 'account' && !device.revoked && (device.certifiedAt ?? 0) <= revokedAt
}

function isDevice(value: unknown): value is DeviceRecord {
  return isRecord(value) && typeof value.id === 'string' && Array.isArray(value.permissions)
}

/** An interface is no JSON type to the compiler, though all of this one's members are. */
function asJson({ push, ...device }: DeviceRecord): JsonRecord {
  if (!push) return push === undefined ? device : { ...device, push }
  const { subscription, ...others } = push
  const { endpoint, keys } = subscription
  return { ...device, push: { ...others, subscription: { endpoint, keys: { ...keys } } } }
}
