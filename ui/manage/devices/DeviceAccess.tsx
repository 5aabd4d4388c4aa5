import { Select } from '../../kit/index.ts'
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
      <Select
        label={`Access of ${name}`}
        value=""
        options={[
          { value: '', label: expired ? 'Renew…' : 'Change…' },
          ...ENDS.map(({ label }) => ({ value: label, label })),
        ]}
        disabled={busy}
        onChange={choose}
      />
    </div>
  )
}

function accessText(expiresAt: string | null, expired: boolean): string {
  if (expiresAt === null) return 'Access has no end date.'
  const end = formatWhen(expiresAt)
  return expired ? `Access ended ${end}.` : `Access ends ${formatUntil(expiresAt)} (${end}).`
}
