import { formatGb, percentOf } from './sizes.ts'

interface ProgressBarProps {
  readonly value: number
  readonly total: number
  readonly label: string
}

export function ProgressBar({ value, total, label }: ProgressBarProps) {
  const percent = percentOf(value, total)
  return (
    <div
      className="bar"
      role="progressbar"
      aria-label={label}
      aria-valuemin={0}
      aria-valuemax={100}
      aria-valuenow={Math.round(percent)}
    >
      <i style={{ width: `${percent}%` }} />
    </div>
  )
}

/** How much of a memory is in use. */
export function MemoryRow({
  label,
  used,
  total,
}: {
  readonly label: string
  readonly used: number
  readonly total: number
}) {
  return (
    <div className="memory">
      <p>
        {label}
        <span className="code">
          {formatGb(used)} / {formatGb(total)}
        </span>
      </p>
      <ProgressBar value={used} total={total} label={`${label} in use`} />
    </div>
  )
}
