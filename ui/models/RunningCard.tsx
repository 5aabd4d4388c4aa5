import type { PerfView } from '../../src/shared/bridge/index.ts'
import { isReading, Sparkline, StatusLabel, Switch } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { setPerf } from '../store/usePerf.ts'
import type { ModelControls } from './ModelControls.ts'
import { measured, type RunningModel } from './runningModel.ts'
import { TryModel } from './TryModel.tsx'
import { variantKey } from './variants.ts'

export interface RunningCardProps {
  readonly model: RunningModel
  readonly perf: PerfView | null
  readonly controls: ModelControls
  /** The main model starts with Velmora. */
  readonly autostart: boolean
  /** Draws the speed of all models together. */
  readonly showsTrend: boolean
}

export function RunningCard({ model, perf, controls, autostart, showsTrend }: RunningCardProps) {
  const { act, busy } = controls
  const { modelId, variantId, name, primary, context, error } = model
  const { status, rate, rateKind } = measured(model, perf)
  const stop = () =>
    act('stop', () => (primary ? velmora.stopModel() : velmora.stopCompanionModel(modelId, variantId)))
  return (
    <article className="card run" aria-label={name}>
      <div className="run-head">
        <div>
          <div className="run-name">
            <h3>{name}</h3>
            <span className="badge">{primary ? 'Main model' : 'Alongside'}</span>
          </div>
          <p className="run-state">
            <StatusLabel info={status} /> on the {model.device}
            {context !== null && ` · ${Math.round(context / 1024)}K memory for conversations`}
          </p>
        </div>
        {showsTrend ? <SpeedTrend name={name} perf={perf} /> : <span />}
        <div className="run-speed">
          <b className="code">{rate}</b>
          tokens / s {rateKind}
        </div>
        <SpeedTest model={model} perf={perf} />
        <button type="button" className="button small danger" disabled={busy !== null} onClick={stop}>
          Stop
        </button>
      </div>
      {error && <p className="error-note">{error}</p>}
      {primary && (
        <div className="run-try">
          {model.state === 'ready' && <TryModel />}
          <div className="autostart">
            Start when Velmora opens
            <Switch
              label="Start when Velmora opens"
              checked={autostart}
              onChange={on => act('autostart', () => velmora.setModelAutostart(on))}
            />
          </div>
        </div>
      )}
    </article>
  )
}

function SpeedTrend({ name, perf }: { readonly name: string; readonly perf: PerfView | null }) {
  const speeds = perf?.samples.map(({ tps }) => tps) ?? []
  return (
    <Sparkline
      values={speeds.length > 0 ? speeds : [0, 0]}
      max={1.2 * Math.max(10, ...speeds.filter(isReading))}
      slot={3}
      label={`${name} speed`}
      height={34}
    />
  )
}

function SpeedTest({ model, perf }: Pick<RunningCardProps, 'model' | 'perf'>) {
  const { modelId, variantId, state } = model
  const testing = perf?.benchmarking ?? null
  // When it fails, the figures stay as they were.
  const { act } = useAction()
  const test = () => act(() => velmora.benchmarkModel(modelId, variantId).then(setPerf))
  return (
    <button
      type="button"
      className="button small"
      disabled={testing !== null || state !== 'ready'}
      onClick={test}
    >
      {testing === variantKey(modelId, variantId) ? 'Testing…' : 'Speed test'}
    </button>
  )
}
