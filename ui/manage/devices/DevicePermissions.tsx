import { DEVICE_PERMISSIONS, type DevicePermission } from '@velmora/protocol/types'
import type { DevicePart } from './DevicePart.ts'
import { DEVICE_PERMISSION_LABELS } from './deviceLabels.ts'

export function DevicePermissions({
  device,
  busy,
  change,
  pinSet,
}: DevicePart & { readonly pinSet: boolean }) {
  const { id, name, permissions } = device
  const set = (permission: DevicePermission, allowed: boolean) =>
    change(async () => {
      // The whole list is sent, and the one on the screen may be older than the last change.
      const latest = (await velmora.listDevices()).find(each => each.id === id)?.permissions ?? permissions
      return velmora.setDevicePermissions(id, changed(latest, permission, allowed))
    })
  return (
    <fieldset className="permissions" aria-label={`What ${name} may do`}>
      {DEVICE_PERMISSIONS.map(permission => {
        const has = permissions.includes(permission)
        const needsPin = permission === 'approve_consequential' && !pinSet
        return (
          <label key={permission} className="check">
            <input
              type="checkbox"
              checked={has}
              disabled={busy || permission === 'view' || (needsPin && !has)}
              onChange={event => set(permission, event.target.checked)}
            />
            <span>
              {DEVICE_PERMISSION_LABELS[permission]}
              {needsPin && <span className="hint"> — set a PIN first</span>}
            </span>
          </label>
        )
      })}
    </fieldset>
  )
}

/** Who may approve nothing may approve nothing of consequence either. */
function changed(
  permissions: readonly DevicePermission[],
  permission: DevicePermission,
  allowed: boolean,
): readonly DevicePermission[] {
  const others = permissions.filter(each => each !== permission)
  if (allowed) return [...others, permission]
  return permission === 'approve' ? others.filter(each => each !== 'approve_consequential') : others
}
