import { diskNeeded } from '@velmora/download'
import { findVariant, isPublished } from '../catalog/catalog.ts'
import type { Backend, Catalog, HardwareInfo, Recommendation, VariantFit } from '../types/index.ts'
import { type Assessment, assess } from './assess.ts'
import { type BackendChoice, chooseBackend } from './chooseBackend.ts'
import { formatGB } from './formatGB.ts'

const ALTERNATIVES = 4
/** So many times better, a model is offered first although its licence has to be accepted. */
const WORTH_A_LICENSE = 2
/** The shortest conversation that a task can work in. */
export const TASK_CONTEXT = 16_384
/** Tasks need long conversations: the tools alone fill most of a short one. They get the first that fits. */
export const TASK_CONTEXTS = [32_768, 24_576, TASK_CONTEXT]

/** Which model to propose on this computer, and how every other one would run, without the builds that failed here. */
export function recommend(
  hardware: HardwareInfo,
  catalog: Catalog,
  failed: readonly Backend[] = [],
): Recommendation {
  const choice = chooseBackend(hardware, failed)
  const { backend, supported, reason } = choice
  const all = catalog.models.flatMap(model =>
    model.variants.map(variant => {
      const offer = assess(model, variant, hardware, choice, TASK_CONTEXT)
      if (offer.fit !== 'split') return offer
      // The longer its conversation, the less of the model is on the card.
      const longer = TASK_CONTEXTS.map(context => assess(model, variant, hardware, choice, context))
      return { ...offer, worth: longer.find(({ fit }) => fit !== 'no')?.worth ?? 0 }
    }),
  )
  const isPossible = supported && all.some(({ fit }) => fit !== 'no')
  const rest = { all: all.map(stripAssessment), isPossible, runtime: { backend, supported, reason } }
  if (!supported) return { ...rest, primary: null, alternatives: [], summary: reason }

  const candidates = all
    .filter(assessment => assessment.fit !== 'no' && assessment.diskOk && isForAll(assessment, catalog))
    .toSorted((a, b) => b.worth - a.worth)
  const [best] = candidates
  const free = candidates.find(({ acceptance }) => !acceptance)
  const primary = free && best && free.worth * WORTH_A_LICENSE >= best.worth ? free : best
  const taken = new Set([primary?.modelId])
  const alternatives = candidates.filter(({ modelId }) => !taken.has(modelId) && taken.add(modelId))
  return {
    ...rest,
    primary: primary ? stripAssessment(primary) : null,
    alternatives: alternatives.slice(0, ALTERNATIVES).map(stripAssessment),
    summary: primary ? praise(primary, choice, catalog) : whyNone(all, catalog),
  }
}

/** Made for any kind of work, and there to be had. */
function isForAll({ modelId, variantId }: Assessment, catalog: Catalog): boolean {
  const entry = findVariant(modelId, variantId, catalog)
  return entry !== undefined && !entry.model.coding && !entry.model.uncensored && isPublished(entry.variant)
}

function praise(
  { modelId, variantId, fit, memoryBytes }: Assessment,
  { gpu }: BackendChoice,
  { models }: Catalog,
): string {
  const model = models.find(({ id }) => id === modelId)
  const quant = model?.variants.find(({ id }) => id === variantId)?.quant
  const card = gpu?.name ?? 'graphics card'
  const where = {
    gpu: `it runs entirely on your ${card}`,
    split: `it runs partly on your ${card} and partly on the processor`,
    cpu: 'it runs on the processor',
    no: '',
  }[fit]
  return `${model?.name} (${quant}) is the best fit for this computer: ${where} and needs about ${formatGB(memoryBytes)} of memory.`
}

function whyNone(all: readonly Assessment[], catalog: Catalog): string {
  const sizes = catalog.models.flatMap(({ variants }) => variants.map(({ sizeBytes }) => sizeBytes))
  const fitting = sizes.filter((_, index) => all[index]?.fit !== 'no')
  if (all.some(({ fit, diskOk }) => fit !== 'no' && !diskOk))
    return `Models fit in this computer's memory, but the disk is too full to download one: free at least ${formatGB(diskNeeded(Math.min(...fitting)))}.`
  return 'Too little memory for a model; use a key.'
}

function stripAssessment({ modelId, variantId, fit, memoryBytes, speed, reasons }: Assessment): VariantFit {
  return { modelId, variantId, fit, memoryBytes, speed, reasons }
}
