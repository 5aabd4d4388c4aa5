import { DEVICE_LIMITS } from '@velmora/remote-host/types'
import { type FormEvent, useState } from 'react'
import type { DeviceView } from '../../../src/shared/bridge/index.ts'
import { ConfirmButton, ErrorNote, StatusLabel, takeFocus } from '../../kit/index.ts'
import { useAction } from '../../store/useAction.ts'
import { useAttempt } from '../../store/useAttempt.ts'
import { formatWhen } from '../../text/index.ts'
import { DeviceAccess } from './DeviceAccess.tsx'
import { DeviceNotifications } from './DeviceNotifications.tsx'
import type { DevicePart } from './DevicePart.ts'
import { DevicePermissions } from './DevicePermissions.tsx'
import { deviceStatusLabel } from './deviceLabels.ts'

interface DeviceCardProps {
  readonly device: DeviceView
  readonly pinSet: boolean
  /** The remote host runs. */
  readonly running: boolean
  readonly onChanged: (devices: readonly DeviceView[]) => void
}

export function DeviceCard({ device, pinSet, running, onChanged }: DeviceCardProps) {
  const { error, setError, attempt } = useAttempt()
  const { busy, act } = useAction(attempt)
  const { id, name, revoked } = device
  const change: DevicePart['change'] = request => act(async () => onChanged(await request()))
  const part = { device, busy, change }
  const [renaming, setRenaming] = useState(false)
  return (
    <article className="card item device" aria-label={name}>
      {renaming ? (
        <RenameForm {...part} onDone={() => setRenaming(false)} />
      ) : (
        <div className="item-head">
          <h3>{name}</h3>
          <StatusLabel info={deviceStatusLabel(device)} />
        </div>
      )}
      <Origin device={device} />
      {revoked ? (
        <p className="hint">
          This device can no longer connect. Remove it to forget it, or pair it again to give it access.
        </p>
      ) : (
        <>
          <DevicePermissions {...part} pinSet={pinSet} />
          <div className="choices">
            <DeviceAccess {...part} />
            <DeviceNotifications {...part} running={running} act={act} setError={setError} />
          </div>
        </>
      )}
      <ErrorNote error={error} />
      <div className="actions">
        {!revoked && (
          <ConfirmButton
            label="Revoke access"
            confirmLabel="Yes, revoke access"
            className="button small"
            disabled={busy}
            asksMeanwhile
            onConfirm={close => change(() => velmora.revokeDevice(id)).finally(close)}
          />
        )}
        {!revoked && !renaming && (
          <button type="button" className="button small quiet" onClick={() => setRenaming(true)}>
            Rename
          </button>
        )}
        <span className="end">
          <ConfirmButton
            label="Remove"
            confirmLabel="Yes, remove"
            disabled={busy}
            asksMeanwhile
            onConfirm={close => change(() => velmora.removeDevice(id)).finally(close)}
          />
        </span>
      </div>
    </article>
  )
}

/** Takes the place of the name. */
function RenameForm({ device, busy, change, onDone }: DevicePart & { readonly onDone: () => void }) {
  const [name, setName] = useState(device.name)
  const rename = (event: FormEvent) => {
    event.preventDefault()
    if (!name.trim()) return
    change(async () => {
      const devices = await velmora.renameDevice(device.id, name)
      onDone()
      return devices
    })
  }
  return (
    <form className="item-head entry" onSubmit={rename}>
      <input
        ref={takeFocus}
        className="text-field"
        aria-label="Device name"
        maxLength={DEVICE_LIMITS.name}
        value={name}
        onChange={event => setName(event.target.value)}
      />
      <button type="submit" className="button small primary" disabled={busy || !name.trim()}>
        Save
      </button>
      <button type="button" className="button small quiet" onClick={onDone}>
        Cancel
      </button>
    </form>
  )
}

function Origin({ device }: Pick<DevicePart, 'device'>) {
  const { platform, source, pairedAt, keyRotatedAt } = device
  const how = source === 'account' ? 'signed in to your account, allowed' : 'paired with a code'
  return (
    <p className="item-facts">
      {platform} · {how} {formatWhen(pairedAt)}
      {keyRotatedAt && ` · key replaced ${formatWhen(keyRotatedAt)}`}
    </p>
  )
}
