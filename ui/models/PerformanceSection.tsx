import './performance.css'
import { memo, type ReactNode } from 'react'
import type { BenchmarkResult, PerfView } from '../../src/shared/bridge/index.ts'
import { BarList, type ChartSeries, isReading, LineChart } from '../kit/index.ts'
import { formatRate, formatWhen } from '../text/index.ts'
import { comparableResults } from './comparableResults.ts'
import { MemoryRow } from './MemoryRow.tsx'

interface PerformanceProps {
  readonly perf: PerfView | null
  /** As the hardware's reading tells it, until the first figures. */
  readonly ramBytes: number
  /** How many models run. */
  readonly running: number
}

const percent = (value: number) => `${Math.round(value)}%`
const tokenRate = (value: number) => `${formatRate(value)} tok/s`

/** What was measured on this computer: its load, its memory, and how fast models write. */
export const PerformanceSection = memo(function PerformanceSection(props: PerformanceProps) {
  const { perf } = props
  return (
    <section aria-label="Performance">
      <div className="section-head">
        <h2 className="section-heading">Performance</h2>
        <p className="hint">
          Live, every two seconds, from this computer. Speeds are measured, never estimated.
        </p>
      </div>
      <div className="pair">
        <Load perf={perf} />
        <Speed perf={perf} />
        <Memory {...props} />
        <Compared perf={perf} />
      </div>
    </section>
  )
})

function Panel({ title, children }: { readonly title: string; readonly children: ReactNode }) {
  return (
    <section className="card panel" aria-label={title}>
      <h3>{title}</h3>
      {children}
    </section>
  )
}

function Load({ perf }: Pick<PerformanceProps, 'perf'>) {
  const samples = perf?.samples ?? []
  const processor: ChartSeries = {
    key: 'cpu',
    label: 'Processor',
    slot: 1,
    values: samples.map(({ cpu }) => cpu),
    format: percent,
  }
  const graphics: ChartSeries = {
    key: 'gpu',
    label: 'Graphics card',
    slot: 2,
    values: samples.map(({ gpu }) => gpu),
    format: percent,
  }
  return (
    <Panel title="Load">
      <LineChart
        series={graphics.values.some(isReading) ? [processor, graphics] : [processor]}
        times={samples.map(({ t }) => t)}
        max={100}
        height={CHART_HEIGHT}
        yLabels={['100%', '50%', '0%']}
        empty="Collecting the first readings…"
      />
    </Panel>
  )
}

function Speed({ perf }: Pick<PerformanceProps, 'perf'>) {
  const samples = perf?.samples ?? []
  const speeds = samples.map(({ tps }) => tps)
  const top = 1.15 * Math.max(10, ...speeds.filter(isReading))
  return (
    <Panel title="Generation speed">
      <LineChart
        series={[
          {
            key: 'tps',
            label: 'Tokens per second, all models',
            slot: 3,
            values: speeds,
            format: tokenRate,
          },
        ]}
        times={samples.map(({ t }) => t)}
        max={top}
        height={CHART_HEIGHT}
        yLabels={[String(Math.round(top)), String(Math.round(top / 2)), '0']}
        empty="Runs when a model is writing."
      />
    </Panel>
  )
}

function Memory({ perf, ramBytes, running }: PerformanceProps) {
  const last = perf?.samples.at(-1)
  const gpu = perf?.gpu
  return (
    <Panel title="Memory">
      <MemoryRow label="System memory" used={last?.ramBytes ?? 0} total={perf?.ramTotalBytes || ramBytes} />
      {gpu && gpu.totalBytes > 0 && (
        <MemoryRow label={gpu.name || 'Graphics memory'} used={last?.vramBytes ?? 0} total={gpu.totalBytes} />
      )}
      <div className="notes">
        {gpu?.tempC ? <p className="hint">Graphics card at {gpu.tempC} °C</p> : null}
        {running > 1 && <p className="hint">{running} models share this memory.</p>}
      </div>
    </Panel>
  )
}

function Compared({ perf }: Pick<PerformanceProps, 'perf'>) {
  const results = comparableResults(perf?.benchmarks ?? [])
  return (
    <Panel title="Speed on this computer">
      {results.length > 0 ? (
        <BarList
          label="Measured speed per model"
          max={0}
          format={tokenRate}
          items={results.map(result => ({
            key: `${result.modelId}:${result.variantId}:${result.at}`,
            label: result.name,
            value: result.genTps,
            detail: resultDetail(result),
          }))}
        />
      ) : (
        <p className="hint">Run a speed test on a running model (above) to compare models here.</p>
      )}
    </Panel>
  )
}

function resultDetail({ name, genTps, promptTps, firstTokenMs, at }: BenchmarkResult): string {
  const reading = promptTps ? `, reads ${formatRate(promptTps)} tokens/s` : ''
  const first = firstTokenMs ? `, first word after ${firstTokenMs} ms` : ''
  return `${name}: ${formatRate(genTps)} tokens/s writing${reading}${first} — measured ${formatWhen(at)}`
}

const CHART_HEIGHT = 120
