import { type PointerEvent, useState } from 'react'
import { chartPath, isReading, type Reading, type Slot } from './chartPath.ts'

export interface ChartSeries {
  readonly key: string
  readonly label: string
  readonly slot: Slot
  /** One for each time. */
  readonly values: readonly Reading[]
  readonly format: (value: number) => string
}

export interface LineChartProps {
  readonly series: readonly ChartSeries[]
  /** Milliseconds since the epoch, oldest first. */
  readonly times: readonly number[]
  /** The value at the top edge. */
  readonly max: number
  readonly height?: number
  /** The texts of the value axis, top first. */
  readonly yLabels: readonly string[]
  /** Shown until there are two points. */
  readonly empty?: string
}

/** Readings over time, with the values under the pointer. */
export function LineChart({ series, times, max, height = 160, yLabels, empty }: LineChartProps) {
  const [hovered, setHovered] = useState<number | null>(null)
  const last = times.length - 1
  const point = hovered !== null && last >= 1 ? Math.min(hovered, last) : null

  const follow = (event: PointerEvent<HTMLElement>) => {
    const area = event.currentTarget.getBoundingClientRect()
    const nearest = Math.round(((event.clientX - area.left) / area.width) * last)
    setHovered(last >= 1 ? Math.min(last, Math.max(0, nearest)) : null)
  }
  const summary = series.map(one => `${one.label}: ${show(one, latest(one.values), 'no reading')}`)
  return (
    <figure className="line-chart">
      <figcaption className="chart-legend">
        {series.map(one => (
          <SeriesValue
            key={one.key}
            series={one}
            value={point === null ? latest(one.values) : one.values[point]}
          />
        ))}
      </figcaption>
      <div className="chart-axis" style={{ height }} aria-hidden>
        {yLabels.map(label => (
          <span key={label}>{label}</span>
        ))}
      </div>
      <div
        className="chart-plot"
        style={{ height }}
        onPointerMove={follow}
        onPointerLeave={() => setHovered(null)}
      >
        <div className="chart-grid">
          {yLabels.map(label => (
            <i key={label} />
          ))}
        </div>
        <svg viewBox="0 0 1000 200" preserveAspectRatio="none" role="img" aria-label={summary.join(', ')}>
          {series.map(one => (
            <g key={one.key} data-slot={one.slot}>
              <path className="chart-area" d={chartPath(one.values, max, 1000, 200, true)} />
              <path className="chart-line" d={chartPath(one.values, max, 1000, 200, false)} />
            </g>
          ))}
        </svg>
        {last < 1 && empty && <p className="chart-empty">{empty}</p>}
        {point !== null && <PointTip series={series} times={times} point={point} />}
      </div>
    </figure>
  )
}

function PointTip({
  series,
  times,
  point,
}: Pick<LineChartProps, 'series' | 'times'> & { readonly point: number }) {
  const share = point / (times.length - 1)
  const seconds = Math.round(((times.at(-1) ?? 0) - (times[point] ?? 0)) / 1000)
  return (
    <div className="chart-cursor" style={{ left: `${share * 100}%` }}>
      <div className="chart-tip" data-side={share > 0.6 ? 'left' : 'right'} role="status">
        <div className="chart-age">{seconds <= 1 ? 'now' : `${seconds} s ago`}</div>
        {series.map(one => (
          <SeriesValue key={one.key} series={one} value={one.values[point]} />
        ))}
      </div>
    </div>
  )
}

function SeriesValue({
  series,
  value,
}: {
  readonly series: ChartSeries
  readonly value: Reading | undefined
}) {
  return (
    <div className="series-value">
      <i data-slot={series.slot} aria-hidden />
      {series.label} <b>{show(series, value, '—')}</b>
    </div>
  )
}

const latest = (values: readonly Reading[]) => values.findLast(isReading)

const show = (series: ChartSeries, value: Reading | undefined, none: string) =>
  isReading(value) ? series.format(value) : none
