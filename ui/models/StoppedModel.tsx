import { useState } from 'react'
import type { AiStatus, DownloadPlan } from '../../src/shared/bridge/index.ts'
import { ErrorNote } from '../kit/index.ts'
import { useAction } from '../store/useAction.ts'
import { appStore } from '../store/useAppStore.ts'
import { DownloadDialog } from './DownloadDialog.tsx'
import { downloadNow, smallerModel } from './modelOffer.ts'
import { formatSize } from './sizes.ts'
import type { FoundVariant } from './variants.ts'

interface StoppedModelProps {
  readonly ai: AiStatus
  /** The only one that is installed. */
  readonly stopped: FoundVariant
  readonly title: string
  readonly primary: boolean
}

/** Why the only model of this computer doesn't run, and every way to one that does. */
export function StoppedModel({ ai, stopped, title, primary }: StoppedModelProps) {
  const { busy, error, act } = useAction()
  const { model, variant } = stopped
  const engine = ai.tasks.find(({ kind, phase }) => kind === 'runtime' && phase === 'downloading')
  const why = engine ? null : (ai.problem ?? ai.server.lastError)
  const check = ai.lastVerify?.modelId === model.id ? ai.lastVerify : null
  const isDamaged = check?.ok === false
  // Velmora's own model goes only when it is damaged, and comes back by itself.
  const canGo = !model.builtIn || isDamaged
  const smaller = why && !model.builtIn ? smallerModel(ai, stopped) : undefined
  const [plan, setPlan] = useState<DownloadPlan | null>(null)

  const start = () =>
    act(async () => {
      const { choice } = ai.runtime ?? {}
      // The engine that failed is left out from now on, and the next one may not be here yet. It starts the model.
      const started =
        choice?.supported && !choice.installed
          ? velmora.startAiDownload((await velmora.planRuntimeInstall()).token, false)
          : velmora.loadModel(model.id, variant.id)
      appStore.setAi(await started)
    })
  const cancel = (key: string) => act(async () => appStore.setAi(await velmora.cancelAiDownload(key)))
  const remove = () => velmora.removeModel(model.id, variant.id)
  const getAgain = () =>
    act(async () => {
      const left = await remove()
      // Its license was accepted the first time.
      appStore.setAi(model.builtIn ? left : await downloadNow(model.id, variant.id, true))
    })
  const leave = async () => appStore.setAi(await remove())
  // What is here goes only once the next one is on its way, which then starts as the first one does.
  const getSmaller = (next: FoundVariant) =>
    act(async () => {
      if (next.model.license.requiresAcceptance)
        return setPlan(await velmora.planModelDownload(next.model.id, next.variant.id))
      await downloadNow(next.model.id, next.variant.id)
      await leave()
    })
  return (
    <section className="card model-offer stopped" aria-label={title}>
      <div>
        <strong>{title}</strong>
        <p className="hint">
          {model.name} {engine ? ENGINE_COMES : why ? 'did not start.' : 'is here, but doesn’t run.'}
        </p>
      </div>
      <ErrorNote error={error ?? why} />
      <div className="actions">
        {engine && (
          <button type="button" className="button quiet" disabled={busy} onClick={() => cancel(engine.key)}>
            Cancel
          </button>
        )}
        {!isDamaged && !engine && (
          <button
            type="button"
            className={primary ? 'button primary' : 'button'}
            disabled={busy}
            onClick={start}
          >
            {why ? 'Try again' : 'Start it'}
          </button>
        )}
        {why && canGo && check?.ok !== true && (
          <button
            type="button"
            className={isDamaged && primary ? 'button primary' : 'button'}
            disabled={busy}
            onClick={getAgain}
          >
            Download it again
          </button>
        )}
        {smaller && (
          <button type="button" className="button quiet" disabled={busy} onClick={() => getSmaller(smaller)}>
            Use {smaller.model.name} instead ({formatSize(smaller.variant.sizeBytes)})
          </button>
        )}
      </div>
      <DownloadDialog plan={plan} onClose={() => setPlan(null)} onStarted={() => act(leave)} />
    </section>
  )
}

const ENGINE_COMES = 'starts as soon as the AI engine is here, which is on its way.'
