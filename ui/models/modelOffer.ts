import type { AiStatus, DownloadTaskView, ModelView, RuntimeView } from '../../src/shared/bridge/index.ts'
import { roomAdvice } from './sizes.ts'
import { type FoundVariant, findVariant } from './variants.ts'

/**
 * The model to begin with: Velmora's own, or the one that suits this computer best where that can't be had or run.
 * None where no model can run.
 */
export function firstModel(ai: AiStatus): FoundVariant | null {
  const own = ai.models.find(({ builtIn }) => builtIn)
  const variant = own?.variants[0]
  const canRun = variant?.available && variant.fit !== 'no' && ai.recommendation?.runtime.supported
  if (own && variant && (canRun || variant.installed)) return { model: own, variant }
  const best = ai.recommendation?.primary
  return best ? findVariant(ai, best.modelId, best.variantId) : null
}

/** What to offer somebody without a model, until their first one has begun to run. */
export function modelOffer(ai: AiStatus): FoundVariant | null {
  const [installed, ...others] = ai.installed
  if (installed) return others.length === 0 ? findVariant(ai, installed.modelId, installed.variantId) : null
  // What has begun stays the offer, although its own bytes leave less room for it.
  const begun = ai.tasks.find(task => task.kind === 'model' && task !== failedEngine(ai))
  return (begun && findVariant(ai, begun.modelId, begun.variantId)) ?? firstModel(ai)
}

/** The download that ended because its engine doesn't run here. Another one may want another model. */
export function failedEngine({ tasks }: Pick<AiStatus, 'tasks'>): DownloadTaskView | undefined {
  return tasks.find(({ error }) => error?.code === 'runtime_check_failed')
}

/** In parameters. Smaller ones lose their way in longer work. */
const SMALL_MODEL = 2e9

/** What to expect of a model that is offered to somebody who doesn't know any. */
export function goodFor({ tradeoffs, parameters }: ModelView): string {
  return parameters < SMALL_MODEL ? `${tradeoffs} Good for questions and short tasks.` : tradeoffs
}

/** Why no model can ever run on this computer; null where one can, or while nobody knows yet. */
export function whyNoModel({ recommendation, installed }: AiStatus): string | null {
  if (!recommendation || recommendation.isPossible || installed.length > 0) return null
  return recommendation.summary
}

/** Whether a model runs, or will without any further step: it starts, or is the first one and on its way. */
export function willRun({ server, installed, tasks }: AiStatus): boolean {
  if (server.state === 'ready' || server.state === 'starting') return true
  return (
    installed.length === 0 && tasks.some(({ kind, phase }) => kind === 'model' && phase === 'downloading')
  )
}

/** The best one of half the size or less, for a computer that doesn't run this one. */
export function smallerModel(
  { models }: AiStatus,
  { variant: { sizeBytes } }: FoundVariant,
): FoundVariant | undefined {
  return models
    .filter(({ coding, uncensored, builtIn }) => !coding && !uncensored && !builtIn)
    .flatMap(model => model.variants.map(variant => ({ model, variant })))
    .filter(({ variant }) => variant.available && variant.fit !== 'no' && variant.sizeBytes * 2 <= sizeBytes)
    .toSorted((a, b) => b.variant.sizeBytes - a.variant.sizeBytes)[0]
}

/** All that still has to come before it runs: the rest of its file, and the engine where there is none. */
export function downloadBytes({ runtime }: Pick<AiStatus, 'runtime'>, { variant }: FoundVariant): number {
  const engine = runtime && needsEngine(runtime) ? runtime.choice.downloadBytes : 0
  return Math.max(0, variant.sizeBytes - variant.partialBytes) + engine
}

/** There is none, or only that of an earlier version. */
export function needsEngine({ active }: RuntimeView): boolean {
  return !active || active.outdated
}

/** Gets a model at once, for a control that has said how large it is. */
export async function downloadNow(
  modelId: string,
  variantId: string,
  acceptsLicense = false,
): Promise<AiStatus> {
  const plan = await velmora.planModelDownload(modelId, variantId)
  if (!plan.enoughDisk) throw new Error(roomAdvice(plan))
  return velmora.startAiDownload(plan.token, acceptsLicense)
}
