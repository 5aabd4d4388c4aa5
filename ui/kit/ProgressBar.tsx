import { percentOf } from '../text/index.ts'

export interface ProgressBarProps {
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
