import type { KeyboardEvent } from 'react'
import { formatUntil, formatWhen } from '../../text/index.ts'
import type { DevicePart } from './DevicePart.ts'

const ENDS = [
  { days: 7, label: '7 days from now' },
  { days: 30, label: '30 days from now' },
  { days: 90, label: '90 days from now' },
  { days: null, label: 'No end date' },
] as const

/** Until when the device may connect. */
export function DeviceAccess({ device, busy, change }: DevicePart) {
  const { id, name, expiresAt, expired } = device
  const choose = (label: string) => {
    const end = ENDS.find(each => each.label === label)
    if (end) change(() => velmora.setDeviceExpiry(id, end.days))
  }
  return (
    <div className="choice">
      <span className="choice-label">
        Access
        <span className="hint">{accessText(expiresAt, expired)}</span>
      </span>
      <select
        className="select"
        aria-label={`Access of ${name}`}
        value=""
        disabled={busy}
        onKeyDown={openList}
        onChange={event => choose(event.target.value)}
      >
        <option value="">{expired ? 'Renew…' : 'Change…'}</option>
        {ENDS.map(({ label }) => (
          <option key={label}>{label}</option>
        ))}
      </select>
    </div>
  )
}

function accessText(expiresAt: string | null, expired: boolean): string {
  if (expiresAt === null) return 'Access has no end date.'
  const end = formatWhen(expiresAt)
  return expired ? `Access ended ${end}.` : `Access ends ${formatUntil(expiresAt)} (${end}).`
}

const PASSES = ['Tab', 'Shift', 'Escape', 'Control', 'Alt', 'Meta']

/** In a closed list a key chooses at once, which could end a device's access unasked. */
function openList(event: KeyboardEvent<HTMLSelectElement>): void {
  if (PASSES.includes(event.key)) return
  event.preventDefault()
  event.currentTarget.showPicker()
}
