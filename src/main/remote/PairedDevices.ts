import { InvalidInput } from '@velmora/ground/validate'
import { DEVICE_PERMISSIONS, type DevicePermission } from '@velmora/protocol'
import type { DeviceAdmin, DeviceRecord } from '@velmora/remote-host'
import { DEVICE_LIMITS } from '@velmora/remote-host/types'
import type { DeviceView } from '../../shared/bridge/index.ts'

const DAY_MS = 86_400_000

interface Collaborators {
  /** The running host's, which also ends channels, or one that changes only the records. */
  readonly admin: () => DeviceAdmin
  readonly pinSet: () => boolean
}

/** The devices' list as the owner sees and changes it. */
export class PairedDevices {
  readonly #with: Collaborators

  constructor(collaborators: Collaborators) {
    this.#with = collaborators
  }

  /** Those that still have access come first, and of those the one seen last. */
  list(): readonly DeviceView[] {
    const lastSeen = ({ lastSeenAt, pairedAt }: DeviceRecord) => lastSeenAt ?? pairedAt
    return this.#with
      .admin()
      .devices()
      .toSorted((a, b) => Number(a.revoked) - Number(b.revoked) || (lastSeen(a) < lastSeen(b) ? 1 : -1))
      .map(deviceView)
  }

  rename(id: string, name: string): readonly DeviceView[] {
    this.need(id)
    const given = name.replace(/\s+/g, ' ').trim()
    if (!given) throw new InvalidInput('A device needs a name.')
    const longest = DEVICE_LIMITS.name
    if (given.length > longest) throw new InvalidInput(`Keep the name under ${longest} characters.`)
    this.#with.admin().renameDevice(id, given)
    return this.list()
  }

  setPermissions(id: string, wanted: readonly string[]): readonly DeviceView[] {
    this.#needLive(id)
    const known = new Set(wanted.flatMap(name => DEVICE_PERMISSIONS.find(each => each === name) ?? []))
    const permissions: DevicePermission[] = known.has('view') ? [...known] : ['view', ...known]
    if (known.has('approve_consequential')) {
      if (!this.#with.pinSet())
        throw new InvalidInput(
          'Set a PIN first: approving consequential actions from a device always needs it.',
        )
      if (!known.has('approve')) permissions.push('approve')
    }
    this.#with.admin().setDevicePermissions(id, permissions)
    return this.list()
  }

  setNotifications(id: string, enabled: boolean): readonly DeviceView[] {
    this.need(id)
    this.#with.admin().setDeviceNotifications(id, enabled)
    return this.list()
  }

  /** The access ends that many days from now, at once with 0, or never. */
  setExpiry(id: string, days: number | null): readonly DeviceView[] {
    this.#needLive(id)
    const end = days === null ? null : new Date(Date.now() + days * DAY_MS).toISOString()
    this.#with.admin().setDeviceExpiry(id, end)
    return this.list()
  }

  revoke(id: string): readonly DeviceView[] {
    this.need(id)
    this.#with.admin().revokeDevice(id)
    return this.list()
  }

  remove(id: string): readonly DeviceView[] {
    this.need(id)
    this.#with.admin().removeDevice(id)
    return this.list()
  }

  /** Without a PIN nothing of consequence can be approved from afar. */
  forgetStepUp(): void {
    const admin = this.#with.admin()
    for (const { id, permissions } of admin.devices())
      if (permissions.includes('approve_consequential'))
        admin.setDevicePermissions(
          id,
          permissions.filter(each => each !== 'approve_consequential'),
        )
  }

  need(id: string): DeviceRecord {
    const device = this.#with
      .admin()
      .devices()
      .find(each => each.id === id)
    if (!device) throw new InvalidInput('That device is no longer paired.')
    return device
  }

  #needLive(id: string): void {
    if (this.need(id).revoked)
      throw new InvalidInput('This device’s access was revoked; pair it again instead.')
  }
}

function deviceView(device: DeviceRecord): DeviceView {
  const { id, name, platform, permissions, pairedAt, lastSeenAt, expiresAt, revoked, push } = device
  return {
    id,
    name,
    platform,
    source: device.source ?? 'pairing',
    permissions,
    pairedAt,
    lastSeenAt,
    expiresAt,
    expired: expiresAt !== null && Date.parse(expiresAt) <= Date.now(),
    revoked,
    notificationsAllowed: device.notifications !== false,
    notifications: push ? notificationsView(push) : null,
    keyRotatedAt: device.keyRotatedAt ?? null,
  }
}

/** Without the address by which the device's browser is reached. */
function notificationsView({
  topics,
  details,
  since,
  lastSentAt,
  lastError,
}: NonNullable<DeviceRecord['push']>): NonNullable<DeviceView['notifications']> {
  return { topics, details, since, lastSentAt, lastError }
}
