import type { Reading, Slot } from './chartPath.ts'

export interface GaugeProps {
  /** Percent. */
  readonly value: Reading
  readonly label: string
  readonly sub?: string
  readonly slot: Slot
}

const CIRCUMFERENCE = 2 * Math.PI * 26

/** A ring that fills clockwise, with its figure inside. */
export function Gauge({ value, label, sub, slot }: GaugeProps) {
  const percent = Math.min(100, Math.max(0, value ?? 0))
  const length = (percent / 100) * CIRCUMFERENCE
  return (
    <div className="gauge">
      <svg data-slot={slot} viewBox="0 0 64 64" aria-hidden>
        <circle cx={32} cy={32} r={26} />
        {percent > 0 && (
          <circle
            className="gauge-arc"
            cx={32}
            cy={32}
            r={26}
            transform="rotate(-90 32 32)"
            style={{ strokeDasharray: `${length} ${CIRCUMFERENCE}` }}
          />
        )}
      </svg>
      <div className="gauge-text">
        <b>{value === null ? '—' : `${Math.round(percent)}%`}</b>
        <span>{label}</span>
        {sub && <span className="gauge-sub">{sub}</span>}
      </div>
    </div>
  )
}
