import { UserError } from '@velmora/ground'
import type { DevicePermission } from '@velmora/protocol'
import type { DeviceRecord, StoreDeviceRegistry } from '../DeviceRegistry.ts'
import { EXPIRED, REVOKED } from './HostContext.ts'

interface Collaborators {
  readonly registry: StoreDeviceRegistry
  /** Ends the device's channel, if it has one. */
  readonly drop: (deviceId: string, reason: string) => void
  readonly changed: () => void
  readonly now?: () => number
}

/** What the owner changes about paired devices. It works alike whether or not the remote host runs. */
export class DeviceAdmin {
  readonly #with: Collaborators

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  devices(): readonly DeviceRecord[] {
    return this.#with.registry.list()
  }

  renameDevice(id: string, name: string): void {
    this.#change(id, registry => registry.rename(id, name))
  }

  setDevicePermissions(id: string, permissions: readonly DevicePermission[]): void {
    this.#change(id, registry => registry.setPermissions(id, permissions))
  }

  setDeviceNotifications(id: string, notifications: boolean): void {
    this.#change(id, registry => registry.update(id, { notifications }))
  }

  setDeviceExpiry(id: string, expiresAt: string | null): void {
    const { now = Date.now, drop } = this.#with
    this.#change(id, registry => {
      registry.update(id, { expiresAt })
      if (expiresAt !== null && Date.parse(expiresAt) <= now()) drop(id, EXPIRED)
    })
  }

  /** The device stays in the list, and is told nothing further. */
  revokeDevice(id: string): void {
    this.#change(id, registry => {
      registry.update(id, { revoked: true, push: null })
      this.#with.drop(id, REVOKED)
    })
  }

  removeDevice(id: string): void {
    this.#change(id, registry => {
      this.#with.drop(id, REVOKED)
      registry.remove(id)
    })
  }

  #change(id: string, change: (registry: StoreDeviceRegistry) => void): void {
    const { registry, changed } = this.#with
    if (!registry.get(id)) throw new UserError('That device is not paired.')
    change(registry)
    changed()
  }
}
