import type { AppWindow } from '@velmora/platform'
import type { VelmoraBridge } from '../../shared/bridge/index.ts'
import type { DesktopApp } from '../app/DesktopApp.ts'
import { probePage, viewShows } from './pageProbe.ts'

export interface ModelsRecord {
  readonly catalogModels: number
  readonly hardwareRead: boolean
  readonly gpus: readonly string[]
  readonly recommendation: string | null
  readonly runtimeLine: string | null
  readonly planOk: boolean
  readonly planTotalBytes: number | null
  readonly unconfirmedRefused: boolean
  readonly nodeOffByDefault: boolean
  readonly viewRendered: boolean
  readonly installed: readonly string[]
  /** Only when an installed model was asked a question. */
  readonly load?: LoadRecord
}

interface LoadRecord {
  readonly model: string
  readonly ready: boolean
  readonly answer: string
  readonly ms: number | null
  readonly error: string | null
  readonly stopped: boolean
}

/** Sees that this computer was read and that nothing is fetched unasked; a model that is there can be tried, too. */
export async function checkModels(
  desktop: Pick<DesktopApp, 'navigate'>,
  window: AppWindow,
): Promise<ModelsRecord> {
  const { plan, wasInstalled, suitsNone, downloads, ...seen } = await probePage(window, modelsProbe, null)
  const isWhole = plan !== null && plan.token !== '' && plan.hasLicense
  // Where no model runs, a plan is rightly refused.
  const isRight = plan === null ? wasInstalled || suitsNone : isWhole
  const record = {
    ...seen,
    planOk: isRight && downloads === 0,
    planTotalBytes: plan?.totalBytes ?? null,
    viewRendered: await viewShows(
      desktop,
      window,
      'models',
      `document.querySelector('[data-testid="models-view"] [data-model]') !== null`,
    ),
  }
  const [first] = record.installed
  const { env } = process
  if (env.VELMORA_SMOKE_MODELS_LOAD !== '1' || first === undefined) return record
  const model = env.VELMORA_SMOKE_MODEL?.trim() || first
  return { ...record, load: { model, ...(await probePage(window, loadProbe, model)) } }
}

export function modelsProblem(record: ModelsRecord): string | null {
  const { load } = record
  if (record.catalogModels === 0) return 'The model catalog is empty.'
  if (!record.hardwareRead) return 'This computer’s hardware was not read.'
  if (!record.recommendation) return 'There was no recommendation.'
  if (!record.planOk)
    return 'The download plan was incomplete, or something started downloading without a confirmation.'
  if (!record.unconfirmedRefused) return 'A download without a confirmed plan was not refused.'
  if (!record.nodeOffByDefault) return 'Serving to other devices was not off by default.'
  if (!record.viewRendered) return 'The Models view did not render the catalog.'
  if (load && (!load.ready || load.answer.trim() === '' || load.error || !load.stopped))
    return `The model did not load and answer: ${load.error ?? 'no answer'}.`
  return null
}

async function modelsProbe(velmora: VelmoraBridge) {
  let status = await velmora.getAiStatus()
  for (let look = 0; look < 150 && (!status.ready || !status.hardware || status.detecting); look++) {
    await new Promise(resolve => setTimeout(resolve, 200))
    status = await velmora.getAiStatus()
  }
  const { models, hardware, recommendation } = status
  const [model] = models
  const [variant] = model?.variants ?? []
  const target = recommendation?.primary ?? (model && variant && { modelId: model.id, variantId: variant.id })
  const wasInstalled = status.installed.some(
    ({ modelId, variantId }) => modelId === target?.modelId && variantId === target.variantId,
  )
  const plan =
    target && !wasInstalled
      ? await velmora.planModelDownload(target.modelId, target.variantId).then(
          ({ token, totalBytes, license }) => ({ token, totalBytes, hasLicense: license !== null }),
          () => null,
        )
      : null
  const unconfirmedRefused = await velmora.startAiDownload('0123456789abcdef0123456789abcdef', true).then(
    () => false,
    () => true,
  )
  const after = await velmora.getAiStatus()
  const node = await velmora.getNodeStatus()
  return {
    catalogModels: models.length,
    hardwareRead: hardware !== null,
    gpus: hardware?.gpus.map(({ name }) => name) ?? [],
    recommendation: recommendation?.summary ?? null,
    runtimeLine: recommendation?.runtime?.reason ?? null,
    plan,
    wasInstalled,
    suitsNone: recommendation?.primary === null,
    downloads: after.tasks.length,
    unconfirmedRefused,
    nodeOffByDefault: node.state === 'off' && !node.enabled,
    installed: after.installed.map(({ modelId, variantId }) => `${modelId}:${variantId}`),
  }
}

async function loadProbe(velmora: VelmoraBridge, chosen: string): Promise<Omit<LoadRecord, 'model'>> {
  const [modelId = '', variantId = ''] = chosen.split(':')
  let ready = false
  let answer = ''
  let ms: number | null = null
  let error: string | null = null
  let stopped = false
  try {
    ready = (await velmora.loadModel(modelId, variantId)).server.state === 'ready'
    if (ready) {
      let isOver = false
      const off = velmora.onEvent(event => {
        if (event.type !== 'ai.chat') return
        const { chat } = event
        if (chat.t === 'delta') answer += chat.content ?? ''
        if (chat.t === 'done') ms = chat.ms
        if (chat.t === 'error') error = chat.message
        isOver ||= chat.t !== 'delta'
      })
      await velmora.tryModel('Name the three primary colours in one short sentence.')
      for (let look = 0; look < 600 && !isOver; look++) await new Promise(resolve => setTimeout(resolve, 100))
      off()
    }
  } catch (thrown) {
    error = thrown instanceof Error ? thrown.message : String(thrown)
  }
  try {
    stopped = (await velmora.stopModel()).server.state === 'stopped'
  } catch (thrown) {
    error ??= thrown instanceof Error ? thrown.message : String(thrown)
  }
  return { ready, answer, ms, error, stopped }
}
