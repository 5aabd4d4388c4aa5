import '../../styles/perfDock.css'
import { memo, useLayoutEffect, useRef } from 'react'
import { IconButton, Sparkline } from '../../kit/index.ts'
import { usePerfFor } from '../../store/usePerf.ts'
import { formatRate } from '../../text/index.ts'
import { GRAPH_HEIGHT, loadFigures } from './loadFigures.ts'

interface PerfDockProps {
  /** Automation is on. */
  readonly on: boolean
  /** A stop or start is on its way. */
  readonly busy: boolean
  /** The stop shortcut as the user reads it; null while it can't be promised. */
  readonly shortcut: string | null
  readonly activity: string
  readonly working: boolean
  readonly onStop: () => void
  readonly onStart: () => void
  readonly onOpen: () => void
}

/** The computer's load, and the one button that stops everything. */
export const PerfDock = memo(function PerfDock(props: PerfDockProps) {
  const { on, busy, shortcut, activity, working, onStop, onStart, onOpen } = props
  const { cpu, gpu, rate, cpuLine, gpuLine } = usePerfFor(loadFigures)

  const load = [`Processor ${cpu ?? 0}%`]
  if (gpu !== null) load.push(`graphics card ${gpu}%`)
  if (rate > 0) load.push(`${formatRate(rate)} tokens a second`)
  const summary = `${load.join(', ')}. ${activity}`

  const dock = useRef<HTMLDivElement>(null)
  const stopped = useRef(false)
  useLayoutEffect(() => {
    if (on || busy) return
    // The button that stopped everything now turns it on again: no further press may reach it by itself.
    const focused = document.activeElement
    const isHeld =
      focused?.matches('.perf-dock > .stop-all') || (stopped.current && focused === document.body)
    if (isHeld) dock.current?.focus({ preventScroll: true })
    stopped.current = false
  }, [on, busy])

  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for a form
    <div
      ref={dock}
      className="perf-dock"
      role="group"
      aria-label={on ? 'Automation' : 'Automation is off'}
      tabIndex={-1}
      data-on={on}
      data-working={working}
    >
      <button
        type="button"
        className="perf-graph"
        title={`${summary} — open Models for details`}
        onClick={onOpen}
      >
        <span className="hidden-text">{`Performance: ${summary}. Open Models.`}</span>
        <span className="perf-figures code" aria-hidden>
          <span>CPU {cpu ?? '—'}%</span>
          {gpuLine.length > 0 && <span>GPU {gpu ?? '—'}%</span>}
          {rate > 0 && <span>{formatRate(rate)} tok/s</span>}
        </span>
        <span className="perf-lines" aria-hidden>
          <Sparkline
            values={cpuLine.length > 0 ? cpuLine : [0, 0]}
            max={100}
            slot={1}
            label="Processor load"
            height={GRAPH_HEIGHT}
          />
          {gpuLine.length > 0 && (
            <Sparkline values={gpuLine} max={100} slot={2} label="Graphics card load" height={GRAPH_HEIGHT} />
          )}
        </span>
      </button>
      {on ? (
        <IconButton
          icon="stop"
          size={14}
          className="stop-all"
          label="Stop all"
          title={shortcut ? `Stop all (${shortcut})` : 'Stop all'}
          disabled={busy}
          onClick={() => {
            stopped.current = true
            onStop()
          }}
        />
      ) : (
        <IconButton
          icon="play"
          size={14}
          className="stop-all"
          label="Turn automation on"
          title="Automation is off — turn it on"
          disabled={busy}
          // Whoever hammers on the stop button must not turn everything on again.
          onClick={event => event.detail <= 1 && onStart()}
        />
      )}
    </div>
  )
})
