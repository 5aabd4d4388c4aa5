import './featured.css'
import type { CSSProperties } from 'react'
import type { AiStatus, PerfView } from '../../src/shared/bridge/index.ts'
import { Gauge, Icon } from '../kit/index.ts'
import { formatRate, plural } from '../text/index.ts'
import { ModelAction, taskOf } from './ModelAction.tsx'
import type { ModelControls } from './ModelControls.ts'
import { downloadBytes, firstModel, goodFor, needsEngine } from './modelOffer.ts'
import { BACKEND_LABELS, capabilityLabel } from './modelWords.ts'
import { artSlot } from './publisher.ts'
import { formatGb, formatSize } from './sizes.ts'

interface FeaturedModelProps {
  readonly ai: AiStatus
  readonly perf: PerfView | null
  readonly controls: ModelControls
}

/** The model to begin with, and how busy the computer is. */
export function FeaturedModel({ ai, perf, controls }: FeaturedModelProps) {
  const offer = firstModel(ai)
  const model = offer?.model ?? ai.models[0]
  const variant = offer?.variant ?? model?.variants[0]
  if (!model || !variant) return null
  // What it takes stands on the button, but a license with conditions has to be read first.
  const comesAtOnce = offer !== null && !model.license.requiresAcceptance
  const bringsEngine = offer !== null && !variant.installed && ai.runtime !== null && needsEngine(ai.runtime)
  const art: CSSProperties & Record<'--art', number> = { '--art': artSlot(model) }
  return (
    <section className="featured" aria-label="Featured" style={art}>
      <div>
        <p className="kicker">{model.builtIn ? 'Velmora’s own model' : 'Best for this computer'}</p>
        <h1>{model.name}</h1>
        <p className="lede">{goodFor(model)}</p>
        <div className="tags">
          {model.capabilities.slice(0, 5).map(capability => (
            <span key={capability} className="badge">
              {capabilityLabel(capability)}
            </span>
          ))}
          <span className="badge">{formatGb(variant.sizeBytes)}</span>
        </div>
        <div className="actions">
          <ModelAction
            model={model}
            variant={variant}
            task={taskOf(ai.tasks, model.id, variant.id)}
            controls={comesAtOnce ? { ...controls, planDownload: controls.downloadNow } : controls}
            primary={formatSize(downloadBytes(ai, { model, variant }))}
          />
          {!bringsEngine && canInstallEngine(ai) && (
            <button
              type="button"
              className="button"
              disabled={controls.busy !== null}
              onClick={controls.planEngine}
            >
              <Icon name="download" size={16} />
              {engineOffer(ai)} ({formatSize(ai.runtime?.choice.downloadBytes ?? 0)})
            </button>
          )}
          <button type="button" className="button quiet" onClick={() => controls.openDetails(model.id)}>
            Details
          </button>
        </div>
      </div>
      <ComputerNow ai={ai} perf={perf} />
    </section>
  )
}

/** Only where one is known to suit this computer, another one or none is here and none is on its way. */
function canInstallEngine({ runtime, tasks }: AiStatus): boolean {
  if (!runtime || tasks.some(({ kind }) => kind === 'runtime')) return false
  const { active, choice } = runtime
  const isNeeded = needsEngine(runtime) || (active?.backend !== choice.backend && !choice.installed)
  return isNeeded && choice.supported && choice.buildId !== null
}

function engineOffer({ runtime }: AiStatus): string {
  if (!runtime?.active) return 'Install the AI engine'
  if (needsEngine(runtime)) return 'Update the AI engine'
  // Its graphics card came, went or got another driver.
  return `Get the AI engine for this computer’s ${BACKEND_LABELS[runtime.choice.backend ?? 'cpu']}`
}

function ComputerNow({ ai, perf }: Pick<FeaturedModelProps, 'ai' | 'perf'>) {
  const last = perf?.samples.at(-1)
  const running =
    Number(ai.server.state === 'ready') + ai.companions.filter(({ state }) => state === 'ready').length
  const rate = (perf?.models ?? []).reduce((sum, { nowTps }) => sum + (nowTps ?? 0), 0)
  const [figure, caption] =
    rate > 0
      ? [formatRate(rate), 'tokens / second']
      : running > 0
        ? ['idle', `${plural(running, 'model')} running`]
        : ['—', 'no model running']
  return (
    <section className="now" aria-label="This computer now" data-graphics={perf?.gpu ? 'measured' : 'none'}>
      <p className="group-label">This computer now</p>
      <Gauge label="Processor" value={last?.cpu ?? null} slot={1} />
      <Gauge
        label="Graphics"
        value={last?.gpu ?? null}
        sub={perf?.gpu ? formatGb(last?.vramBytes ?? 0) : 'not measured'}
        slot={2}
      />
      <p className="rate">
        <b>{figure}</b>
        {caption}
      </p>
    </section>
  )
}
