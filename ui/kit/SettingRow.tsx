import type { ReactNode } from 'react'

/** One setting: its label and hint, and its control at the far side. */
export function SettingRow({
  label,
  hint,
  control,
}: {
  readonly label: string
  readonly hint?: ReactNode
  readonly control?: ReactNode
}) {
  return (
    <div className="setting-row">
      <div>
        <div className="setting-label">{label}</div>
        {hint && <p className="hint">{hint}</p>}
      </div>
      {control}
    </div>
  )
}
