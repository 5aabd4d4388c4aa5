import { useState } from 'react'
import type { DeviceView } from '../../../src/shared/bridge/index.ts'
import { Switch } from '../../kit/index.ts'
import type { Action } from '../../store/useAction.ts'
import { formatWhen } from '../../text/index.ts'
import type { DevicePart } from './DevicePart.ts'
import { notificationTopics } from './deviceLabels.ts'

interface DeviceNotificationsProps extends DevicePart {
  readonly running: boolean
  readonly act: Action['act']
  readonly setError: (error: string) => void
}

/** Whether the device is told of what happens here. It chooses itself what it wants to hear. */
export function DeviceNotifications({
  device,
  busy,
  change,
  running,
  act,
  setError,
}: DeviceNotificationsProps) {
  const { id, name, notifications, notificationsAllowed } = device
  const [sent, setSent] = useState(false)
  const sendTest = () =>
    act(async () => {
      setSent(false)
      const { ok, error } = await velmora.testDeviceNotification(id)
      if (ok) setSent(true)
      else setError(error || 'The test notification was not sent.')
    })
  return (
    <div className="choice">
      <span className="choice-label">
        Notifications
        <span className="hint">{notificationsText(device)}</span>
        {notifications?.lastError && (
          <span className="hint attention">Last notification failed: {notifications.lastError}</span>
        )}
      </span>
      {sent && (
        <span className="hint" role="status">
          Test sent.
        </span>
      )}
      {notifications && notificationsAllowed && running && (
        <button type="button" className="button small quiet" disabled={busy} onClick={sendTest}>
          Send a test
        </button>
      )}
      <Switch
        label={`Notifications for ${name}`}
        checked={notificationsAllowed}
        disabled={busy}
        onChange={on => change(() => velmora.setDeviceNotifications(id, on))}
      />
    </div>
  )
}

function notificationsText({ notifications, notificationsAllowed }: DeviceView): string {
  if (!notificationsAllowed) return 'Silenced on this computer.'
  if (!notifications) return 'Not turned on on the device yet (in the app: You → Notifications).'
  const { topics, details, lastSentAt } = notifications
  const names = details ? ' · with task names' : ''
  const last = lastSentAt ? ` · last sent ${formatWhen(lastSentAt)}` : ''
  return `On: ${notificationTopics(topics)}${names}${last}.`
}
