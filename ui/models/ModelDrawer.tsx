import './dialogs.css'
import type { AiStatus, ModelView, PerfView, VariantView } from '../../src/shared/bridge/index.ts'
import { ErrorNote, Icon, IconButton, ModalDialog, StatusLabel } from '../kit/index.ts'
import { formatRate } from '../text/index.ts'
import { InstalledFiles } from './InstalledFiles.tsx'
import { ModelAction, taskOf } from './ModelAction.tsx'
import type { ModelControls } from './ModelControls.ts'
import { capabilityLabel, fitLabel, quantLabel } from './modelWords.ts'
import { openModelLink } from './openModelLink.ts'
import { PublisherLogo } from './PublisherLogo.tsx'
import { publisherName } from './publisher.ts'
import { formatGb, formatParameters } from './sizes.ts'

interface ModelDrawerProps {
  readonly ai: AiStatus
  readonly model: ModelView
  readonly perf: PerfView | null
  readonly controls: ModelControls
  readonly error: string | null
  readonly onClose: () => void
}

/** All there is to know about one model, with each size of it. */
export function ModelDrawer({ ai, model, perf, controls, error, onClose }: ModelDrawerProps) {
  const facts = [
    publisherName(model),
    formatParameters(model.parameters),
    `reads up to ${Math.round(model.nativeContext / 1024)}K tokens`,
  ]
  return (
    <ModalDialog label={model.name} className="model-drawer" onClose={onClose}>
      <header>
        <PublisherLogo model={model} large />
        <div>
          <h2 className="page-heading">{model.name}</h2>
          <p className="hint">{facts.filter(Boolean).join(' · ')}</p>
        </div>
        <IconButton icon="x" label="Close" onClick={onClose} />
      </header>
      <div className="tags">
        {model.capabilities.map(capability => (
          <span key={capability} className="badge">
            {capabilityLabel(capability)}
          </span>
        ))}
      </div>
      <div className="about">
        <p>{model.tradeoffs}</p>
        {model.notes.length > 0 && <p className="hint">{model.notes.join(' ')}</p>}
        <MeasuredHere model={model} perf={perf} />
      </div>
      <section aria-label="Choose a size">
        <h3>Choose a size</h3>
        <ul className="lines">
          {model.variants.map(variant => (
            <li key={variant.id}>
              <Size variant={variant} />
              <ModelAction
                model={model}
                variant={variant}
                task={taskOf(ai.tasks, model.id, variant.id)}
                controls={controls}
              />
            </li>
          ))}
        </ul>
        <ErrorNote error={error} />
      </section>
      <License model={model} />
      {model.variants.some(({ installed }) => installed) && (
        <InstalledFiles ai={ai} model={model} act={controls.act} busy={controls.busy} />
      )}
    </ModalDialog>
  )
}

function Size({ variant }: { readonly variant: VariantView }) {
  const { quant, sizeBytes, memoryBytes, fit, reasons } = variant
  return (
    <div>
      <b>{quantLabel(quant)}</b>
      <p className="hint">
        {formatGb(sizeBytes)} download · about {formatGb(memoryBytes)} of memory
      </p>
      <StatusLabel info={fitLabel(fit)} />
      {fit === 'no' && reasons[0] && <p className="hint">{reasons[0]}</p>}
    </div>
  )
}

function MeasuredHere({ model, perf }: Pick<ModelDrawerProps, 'model' | 'perf'>) {
  const result = perf?.benchmarks.find(({ modelId }) => modelId === model.id)
  if (!result) return null
  return (
    <p className="measured">
      <Icon name="bolt" size={14} />
      <span>
        Measured here: <b>{formatRate(result.genTps)} tokens/s</b>
        {result.firstTokenMs ? `, first word after ${result.firstTokenMs} ms` : ''}
      </span>
    </p>
  )
}

function License({ model: { id, license, builtIn, variants } }: Pick<ModelDrawerProps, 'model'>) {
  const published = variants.some(({ available }) => available)
  return (
    <section aria-label="License">
      <h3>License</h3>
      <div className="license">
        <p>
          <b>{license.name}.</b> {license.summary} {/* Velmora publishes its own with the model. */}
          {(published || !builtIn) && (
            <button type="button" className="link" onClick={() => openModelLink('license', id)}>
              Read it
            </button>
          )}
        </p>
        {license.restrictions.length > 0 && (
          <ul>
            {license.restrictions.map(restriction => (
              <li key={restriction}>{restriction}</li>
            ))}
          </ul>
        )}
      </div>
      {published && !builtIn && (
        <button type="button" className="link" onClick={() => openModelLink('upstream', id)}>
          View it on its publisher’s page ↗
        </button>
      )}
    </section>
  )
}
