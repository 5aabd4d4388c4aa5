import './models.css'
import { useCallback, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { AiStatus, DownloadPlan } from '../../src/shared/bridge/index.ts'
import { holdFocus, Notice } from '../kit/index.ts'
import { SharePanel } from '../share/SharePanel.tsx'
import { appStore, useAppValue } from '../store/useAppStore.ts'
import { usePerf } from '../store/usePerf.ts'
import { DownloadDialog } from './DownloadDialog.tsx'
import { DownloadsSection } from './DownloadsSection.tsx'
import { FeaturedModel } from './FeaturedModel.tsx'
import { HardwareCard } from './HardwareCard.tsx'
import type { ModelControls } from './ModelControls.ts'
import { ModelDrawer } from './ModelDrawer.tsx'
import { ModelShelves } from './ModelShelves.tsx'
import { downloadNow, whyNoModel } from './modelOffer.ts'
import { NoModels } from './NoModels.tsx'
import { PerformanceSection } from './PerformanceSection.tsx'
import { RunningModels } from './RunningModels.tsx'
import { useModelAction } from './useModelAction.ts'
import { useSteadyModels } from './useSteadyModels.ts'

/** The models that run on this computer: which suit it, what they take, and how they do. */
export function ModelsScreen() {
  const ai = useAppValue('ai')
  const why = ai && whyNoModel(ai)
  useEffect(() => {
    // Without an answer the page goes on with what it has.
    const nothing = () => {}
    velmora.getAiStatus().then(status => appStore.setAi(status), nothing)
    velmora.getNodeStatus().then(status => appStore.setNode(status), nothing)
  }, [])
  return (
    <div className="models-page" data-testid="models-view">
      {!ai ? <p className="hint">Loading…</p> : why ? <NoModels why={why} /> : <Models ai={ai} />}
    </div>
  )
}

function Models({ ai }: { readonly ai: AiStatus }) {
  const perf = usePerf()
  const models = useSteadyModels(ai.models)
  const { act, busy, error, setError } = useModelAction()
  const { plan, setPlan, holdPlace } = usePlan()
  const [openModelId, setOpenModelId] = useState<string | null>(null)
  const openModel = models.find(({ id }) => id === openModelId)

  const mainState = ai.server.state
  const companionStarting = ai.companionLoading !== null
  const controls = useMemo<ModelControls>(() => {
    const ask = (request: () => Promise<DownloadPlan>) => {
      holdPlace()
      act('plan', async () => setPlan(await request()))
    }
    return {
      act,
      busy,
      mainState,
      companionStarting,
      planDownload: (modelId, variantId) => ask(() => velmora.planModelDownload(modelId, variantId)),
      downloadNow: (modelId, variantId) => void act('download', () => downloadNow(modelId, variantId)),
      planEngine: () => ask(() => velmora.planRuntimeInstall()),
      retryEngine() {
        holdPlace()
        act('plan', async () => {
          const status = await velmora.retryRuntimeBuilds()
          const { modelId, variantId } = status.server
          if (!status.runtime?.choice.installed) setPlan(await velmora.planRuntimeInstall())
          else if (modelId && variantId) return velmora.loadModel(modelId, variantId)
          return status
        })
      },
      openDetails(modelId) {
        setError(null)
        setOpenModelId(modelId)
      },
    }
  }, [act, busy, mainState, companionStarting, setPlan, setError, holdPlace])

  return (
    <>
      <div className="models">
        {(error || ai.problem) && (
          <div className="notices">
            {error && (
              <Notice
                tone="danger"
                actions={
                  <button type="button" className="button small quiet" onClick={() => setError(null)}>
                    Dismiss
                  </button>
                }
              >
                {error}
              </Notice>
            )}
            {ai.problem && ai.problem !== error && <Notice tone="attention">{ai.problem}</Notice>}
          </div>
        )}
        <FeaturedModel ai={ai} perf={perf} controls={controls} />
        {ai.tasks.length > 0 && <DownloadsSection ai={ai} act={act} />}
        <RunningModels ai={ai} perf={perf} controls={controls} />
        <PerformanceSection
          perf={perf}
          ramBytes={ai.hardware?.ramBytes ?? 0}
          running={ai.companions.length + Number(mainState !== 'stopped')}
        />
        <ModelShelves
          models={models}
          tasks={ai.tasks}
          benchmarks={perf?.benchmarks ?? NO_BENCHMARKS}
          controls={controls}
        />
        <div className="pair">
          <SharePanel />
          <HardwareCard ai={ai} controls={controls} />
        </div>
      </div>
      {openModel && (
        <ModelDrawer
          ai={ai}
          model={openModel}
          perf={perf}
          controls={controls}
          error={error}
          onClose={() => setOpenModelId(null)}
        />
      )}
      <DownloadDialog plan={plan} onClose={() => setPlan(null)} />
    </>
  )
}

const NO_BENCHMARKS = [] as const

/** The download that waits to be confirmed. When its dialog closes, the keyboard goes on where it was asked for. */
function usePlan() {
  const [plan, setPlan] = useState<DownloadPlan | null>(null)
  const giveFocusBack = useRef(() => {})
  useLayoutEffect(() => {
    if (plan) return () => queueMicrotask(() => giveFocusBack.current())
  }, [plan])
  const holdPlace = useCallback(() => {
    giveFocusBack.current = holdFocus()
  }, [])
  return { plan, setPlan, holdPlace }
}
