import './offer.css'
import { useState } from 'react'
import type { AiStatus, DownloadPlan, DownloadTaskView, Fit } from '../../src/shared/bridge/index.ts'
import { ErrorNote, ProgressBar } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore } from '../store/useAppStore.ts'
import { DownloadDialog } from './DownloadDialog.tsx'
import { taskOf } from './ModelAction.tsx'
import { downloadBytes, downloadNow, failedEngine, goodFor, willRun } from './modelOffer.ts'
import { StoppedModel } from './StoppedModel.tsx'
import { formatSize, formatTimeLeft } from './sizes.ts'
import type { FoundVariant } from './variants.ts'

interface ModelOfferProps {
  readonly ai: AiStatus
  readonly offer: FoundVariant
  readonly onOthers?: () => void
  /** Getting it is what the page is for. */
  readonly primary?: boolean
}

/** The first model of this computer: one press gets it, and it runs as soon as it is here. */
export function ModelOffer({ ai, offer, onOthers, primary = false }: ModelOfferProps) {
  return offer.variant.installed && !willRun(ai) ? (
    <StoppedModel ai={ai} stopped={offer} title={TITLE} primary={primary} />
  ) : (
    <ComingModel ai={ai} offer={offer} primary={primary} {...(onOthers && { onOthers })} />
  )
}

function ComingModel({ ai, offer, onOthers, primary }: ModelOfferProps) {
  const { busy, error, act } = useAction()
  const { model, variant } = offer
  const task = taskOf(ai.tasks, model.id, variant.id)
  const isComing = task?.phase === 'downloading'
  const failure = isComing || variant.installed ? null : (task ?? failedEngine(ai))?.error
  const again = task?.phase === 'paused' ? 'Resume' : 'Retry'
  const [plan, setPlan] = useState<DownloadPlan | null>(null)
  const download = () =>
    act(async () => {
      if (!task && model.license.requiresAcceptance)
        return setPlan(await velmora.planModelDownload(model.id, variant.id))
      const started = task ? velmora.retryAiDownload(task.key) : downloadNow(model.id, variant.id)
      appStore.setAi(await started)
    })
  const cancel = (key: string) => act(async () => appStore.setAi(await velmora.cancelAiDownload(key)))
  return (
    <section className="card model-offer" aria-label={TITLE}>
      <div>
        <strong>{TITLE}</strong>
        {!task && !variant.installed && <p>{goodFor(model)}</p>}
        <p className="hint">
          {model.name} {standing(ai, offer, task)}
          {!task &&
            !variant.installed &&
            model.license.requiresAcceptance &&
            ` Its license: ${model.license.name}.`}
        </p>
      </div>
      {isComing && (
        <>
          <button type="button" className="button quiet" disabled={busy} onClick={() => cancel(task.key)}>
            Cancel
          </button>
          <ProgressBar value={task.bytes} total={task.total} label={`${model.name} downloaded`} />
        </>
      )}
      {!isComing && !variant.installed && (
        <div className="actions">
          {onOthers && (
            <button type="button" className="button quiet" onClick={onOthers}>
              Other models
            </button>
          )}
          <button
            type="button"
            className={primary ? 'button primary' : 'button'}
            disabled={busy}
            onClick={download}
          >
            {task ? again : `Download ${formatSize(downloadBytes(ai, offer))}`}
          </button>
        </div>
      )}
      <ErrorNote error={error ?? failure?.message ?? null} />
      <DownloadDialog plan={plan} onClose={() => setPlan(null)} />
    </section>
  )
}

const TITLE = 'A free model for this computer'

const PROMISE = 'It needs no account, and what you ask it stays here.'
const PLACES: Readonly<Record<Fit, string>> = {
  gpu: `runs on your graphics card. ${PROMISE}`,
  split: `runs on your graphics card and processor. ${PROMISE}`,
  cpu: `runs on your processor. ${PROMISE}`,
  no: 'doesn’t fit into the memory.',
}

function standing({ server }: AiStatus, { variant }: FoundVariant, task?: DownloadTaskView): string {
  if (variant.installed)
    return server.state === 'ready' ? 'runs on this computer.' : 'is here, and starts now.'
  return task ? arrival(task) : PLACES[variant.fit]
}

function arrival({ phase, bytes, total, speed, error }: DownloadTaskView): string {
  // Nothing of it was kept.
  if (error?.code === 'integrity') return 'has to come once more.'
  const amount = `${formatSize(bytes)} of ${formatSize(total)}`
  if (phase === 'downloading' && error) return `waits at ${amount}. ${error.message}`
  if (phase !== 'downloading') return `stopped at ${amount}.`
  const left = formatTimeLeft(total - bytes, speed)
  return `is on its way: ${amount}${left && ` · ${left}`}. It starts by itself; you can go on.`
}
