import { useId } from 'react'
import { chartPath, type Reading, type Slot } from './chartPath.ts'

export interface SparklineProps {
  /** Oldest first. */
  readonly values: readonly Reading[]
  readonly max: number
  readonly slot: Slot
  readonly label: string
  readonly height?: number
}

/** A small trend without axes, as wide as its box. */
export function Sparkline({ values, max, slot, label, height = 28 }: SparklineProps) {
  const gradient = useId()
  return (
    <svg
      className="sparkline"
      data-slot={slot}
      height={height}
      viewBox={`0 0 100 ${height}`}
      preserveAspectRatio="none"
      role="img"
      aria-label={label}
    >
      <linearGradient id={gradient} x1="0" y1="0" x2="0" y2="1">
        <stop offset="0" stopColor="currentColor" stopOpacity="0.28" />
        <stop offset="1" stopColor="currentColor" stopOpacity="0" />
      </linearGradient>
      <path d={chartPath(values, max, 100, height - 1, true)} fill={`url(#${gradient})`} />
      <path className="chart-line" d={chartPath(values, max, 100, height - 1, false)} />
    </svg>
  )
}
