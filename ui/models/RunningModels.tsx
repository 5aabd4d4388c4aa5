import './running.css'
import type { AiStatus, PerfView } from '../../src/shared/bridge/index.ts'
import { Icon } from '../kit/index.ts'
import type { ModelControls } from './ModelControls.ts'
import { RunAlongside } from './RunAlongside.tsx'
import { RunningCard } from './RunningCard.tsx'
import { runningModels } from './runningModel.ts'
import { variantKey } from './variants.ts'

interface RunningModelsProps {
  readonly ai: AiStatus
  readonly perf: PerfView | null
  readonly controls: ModelControls
}

const QUICK_STARTS = 4

/** The models that run now: how they do, a question to try, and one more beside them. */
export function RunningModels({ ai, perf, controls }: RunningModelsProps) {
  const running = runningModels(ai)
  if (running.length === 0) return <NothingRuns ai={ai} controls={controls} />
  return (
    <section aria-label="Running now">
      <div className="section-head">
        <h2 className="section-heading">Running now</h2>
        <p className="hint">
          Several models can run side by side: each gets the memory the others leave free. Code, the Council
          and your apps can use any of them.
        </p>
      </div>
      <div className="runs">
        {running.map(model => (
          <RunningCard
            key={model.key}
            model={model}
            perf={perf}
            controls={controls}
            autostart={ai.autostart}
            showsTrend={model.primary || running.length === 1}
          />
        ))}
        <RunAlongside ai={ai} controls={controls} />
      </div>
    </section>
  )
}

function NothingRuns({ ai, controls }: Pick<RunningModelsProps, 'ai' | 'controls'>) {
  return (
    <section aria-label="Running now">
      <div className="section-head">
        <h2 className="section-heading">Running now</h2>
      </div>
      <div className="card none-runs">
        <Icon name="cpu" />
        <p>No model is running. {whatToDo(ai)}</p>
        {ai.installed.length > 0 && (
          <div className="actions">
            {ai.installed.slice(0, QUICK_STARTS).map(({ modelId, variantId, name }) => (
              <button
                key={variantKey(modelId, variantId)}
                type="button"
                className="button small"
                disabled={controls.busy !== null}
                onClick={() => controls.act('load', () => velmora.loadModel(modelId, variantId))}
              >
                <Icon name="play" size={13} />
                {name}
              </button>
            ))}
          </div>
        )}
      </div>
    </section>
  )
}

function whatToDo({ installed, runtime, hardware, hardwareProblem, models, tasks }: AiStatus): string {
  if (installed.length > 0) return 'Run one of yours below, or pick one from the store.'
  // Before a download is refused for it.
  if (runtime && !runtime.active && !runtime.choice.supported)
    return (!hardware && hardwareProblem) || runtime.choice.reason
  const coming = tasks.find(({ kind, phase }) => kind === 'model' && phase === 'downloading')
  const model = models.find(({ id }) => id === coming?.modelId)
  return model ? `${model.name} is on its way, and starts by itself.` : 'Get one from the store below.'
}
