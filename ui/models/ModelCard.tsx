import { memo } from 'react'
import type { DownloadTaskView, ModelView } from '../../src/shared/bridge/index.ts'
import { Icon, StatusDot, StatusLabel } from '../kit/index.ts'
import { formatRate } from '../text/index.ts'
import { ModelAction } from './ModelAction.tsx'
import type { ModelControls } from './ModelControls.ts'
import { fitLabel } from './modelWords.ts'
import { PublisherLogo } from './PublisherLogo.tsx'
import { publisherName } from './publisher.ts'
import { formatGb, formatParameters } from './sizes.ts'
import { isRunning, preferredVariant } from './variants.ts'

interface ModelCardProps {
  readonly model: ModelView
  readonly task: DownloadTaskView | undefined
  /** Measured here, in tokens per second. */
  readonly speed: number | undefined
  readonly controls: ModelControls
}

/** One model of the store. Only what changed is drawn again when a status comes, five times a second. */
export const ModelCard = memo(function ModelCard({ model, task, speed, controls }: ModelCardProps) {
  const variant = preferredVariant(model)
  if (!variant) return null
  const open = () => controls.openDetails(model.id)
  const parameters = formatParameters(model.parameters)
  return (
    <article className="card model-card" data-model={model.id}>
      {/* Lies under the name, so that all of the card's head opens the details. */}
      <button type="button" className="model-art" aria-label={`About ${model.name}`} onClick={open}>
        <PublisherLogo model={model} />
        {isRunning(variant) && (
          <span className="runs-here">
            <StatusDot tone="live" />
            <span className="hidden-text">Running</span>
          </span>
        )}
      </button>
      <span className="badges">
        {model.builtIn && <span className="badge">Velmora</span>}
        {model.coding && <span className="badge">Code</span>}
        {model.uncensored && <span className="badge">Uncensored</span>}
      </span>
      <h3>
        <button type="button" tabIndex={-1} onClick={open}>
          {model.name}
        </button>
      </h3>
      <p className="hint publisher">{publisherName(model)}</p>
      <p className="about">{model.tradeoffs}</p>
      <p className="facts code">
        <span>
          <Icon name="download" size={13} />
          {formatGb(variant.sizeBytes)}
        </span>
        {parameters && (
          <span>
            <Icon name="cpu" size={13} />
            {parameters}
          </span>
        )}
        {speed !== undefined && (
          <span>
            <Icon name="bolt" size={13} />
            {formatRate(speed)} tok/s
          </span>
        )}
      </p>
      <div className="model-foot">
        <StatusLabel info={fitLabel(variant.fit)} />
        <ModelAction model={model} variant={variant} task={task} controls={controls} />
      </div>
    </article>
  )
})
