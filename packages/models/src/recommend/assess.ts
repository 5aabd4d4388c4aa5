import { diskNeeded } from '@velmora/download'
import type { CatalogModel, CatalogVariant, Fit, HardwareInfo, Speed, VariantFit } from '../types/index.ts'
import type { BackendChoice } from './chooseBackend.ts'
import { formatGB } from './formatGB.ts'
import { type MemoryNeed, memoryNeeded, RAM_RESERVE, usableRam, usableVram } from './memoryNeeded.ts'

/** How one variant would run here, and how it compares to others. */
export interface Assessment extends VariantFit {
  /** How much work one gets out of it here. Higher is better. */
  readonly worth: number
  readonly diskOk: boolean
  /** The licence has to be accepted before the download. */
  readonly acceptance: boolean
}

/** With less than this left on the card, sharing the work between card and processor is no gain. */
const MIN_SPLIT_VRAM = 2 ** 30
/** As much as the processor can read for each token at a bearable pace. */
const CPU_MODERATE_READING = 2.5 * 2 ** 30
/** Of a mixture of experts, what each token reads beside the experts that it chooses. */
const SHARED_PART = 0.05
/** How many times faster than a processor a graphics card reads. */
const CARD_LEAD = 10
/** How much more a model is worth that answers at once, against one at a pace that is just bearable. */
const QUICKNESS = 3
/** What remains of its worth at a slower pace. */
const SLOWNESS = 0.1
/** What remains of it where the user's other programs lack the memory. */
const CROWDEDNESS = 0.5
const OTHER_QUALITY = 0.9
/** How much each way of shrinking a model leaves of its quality. */
const QUANT_QUALITY: Readonly<Record<string, number>> = {
  q8_0: 1,
  q6_k: 0.98,
  mxfp4: 0.97,
  q5_k_m: 0.96,
  q4_0: 0.94,
  q4_k_m: 0.92,
}

export function assess(
  model: CatalogModel,
  variant: CatalogVariant,
  hardware: HardwareInfo,
  choice: BackendChoice,
  context?: number,
): Assessment {
  const need = memoryNeeded(model, variant, context)
  const reading = readPerToken(model, variant)
  const { headline, onProcessor, ...running } = placement(need, reading, hardware, choice)
  const { freeDiskBytes } = hardware
  const disk = diskNeeded(variant.sizeBytes)
  const diskOk = freeDiskBytes === undefined || freeDiskBytes >= disk
  const acceptance = model.license.requiresAcceptance

  const reasons = [headline]
  if (running.fit !== 'no')
    reasons.push(
      `Includes ${need.context.toLocaleString('en-US')} tokens of conversation memory (${formatGB(need.kvBytes)}).`,
    )
  if (need.kvEstimated)
    reasons.push(
      'The conversation memory is a cautious estimate, because the exact figure for this model is not known.',
    )
  if (!diskOk)
    reasons.push(
      `Needs ${formatGB(disk)} of free disk space to download; ${formatGB(freeDiskBytes)} is free.`,
    )
  if (acceptance)
    reasons.push(`License: ${model.license.name}. You will be asked to accept it before downloading.`)

  return {
    modelId: model.id,
    variantId: variant.id,
    ...running,
    memoryBytes: need.totalBytes,
    reasons,
    worth:
      (model.parameters / (model.moe ? 2 : 1)) *
      (QUANT_QUALITY[variant.id] ?? OTHER_QUALITY) *
      quickness(running.speed, reading * (onProcessor + (1 - onProcessor) / CARD_LEAD)) *
      (isCrowding(need, onProcessor, hardware, choice) ? CROWDEDNESS : 1),
    diskOk,
    acceptance,
  }
}

/** How many bytes the model goes through for each token that it writes. */
function readPerToken({ moe }: CatalogModel, { sizeBytes }: CatalogVariant): number {
  if (!moe) return sizeBytes
  return sizeBytes * (SHARED_PART + (1 - SHARED_PART) * (moe.activePerToken / moe.experts))
}

/** What its pace makes of a model's worth. `reading` is how much a processor reads in the time of one token. */
function quickness(speed: Speed | null, reading: number): number {
  if (speed === null) return 0
  return speed === 'slow' ? SLOWNESS : QUICKNESS / (1 + (QUICKNESS - 1) * (reading / CPU_MODERATE_READING))
}

/** Whether it takes more of the memory than it leaves to the user's other programs. */
function isCrowding(
  { totalBytes }: MemoryNeed,
  onProcessor: number,
  { ramBytes }: HardwareInfo,
  { backend }: BackendChoice,
): boolean {
  // A Mac's graphics take their memory from the computer's.
  const onCard = backend === 'metal' ? totalBytes * (1 - onProcessor) : 0
  return totalBytes * onProcessor > (ramBytes - RAM_RESERVE - onCard) / 2
}

interface Placement {
  readonly fit: Fit
  readonly speed: Speed | null
  /** The part of it that the processor computes. */
  readonly onProcessor: number
  readonly headline: string
}

function placement(
  { totalBytes }: MemoryNeed,
  reading: number,
  hardware: HardwareInfo,
  choice: BackendChoice,
): Placement {
  const gpu = choice.backend === 'cpu' ? null : choice.gpu
  const vram = usableVram(gpu)
  const ram = usableRam(hardware)
  const speedOf = (onProcessor: number): Speed =>
    reading * onProcessor <= CPU_MODERATE_READING ? 'moderate' : 'slow'
  if (gpu && totalBytes <= vram)
    return {
      fit: 'gpu',
      speed: 'fast',
      onProcessor: 0,
      headline: `Fits in your ${formatGB(gpu.vramBytes ?? 0)} graphics memory with ${formatGB(vram - totalBytes)} to spare.`,
    }
  if (gpu && vram >= MIN_SPLIT_VRAM && totalBytes <= vram + ram) {
    const onProcessor = 1 - vram / totalBytes
    return {
      fit: 'split',
      speed: speedOf(onProcessor),
      onProcessor,
      headline: `Needs ${formatGB(totalBytes)}: about ${formatGB(vram)} goes on the graphics card and the rest in system memory, which is slower.`,
    }
  }
  if (totalBytes <= ram) {
    const speed = speedOf(1)
    const lead = gpu ? 'Too big for the graphics card; runs' : 'Runs'
    const pace = speed === 'moderate' ? 'slower than on a graphics card' : 'slow'
    return {
      fit: 'cpu',
      speed,
      onProcessor: 1,
      headline: `${lead} on the processor using ${formatGB(totalBytes)} of the ${formatGB(ram)} of memory available for models; replies are ${pace}.`,
    }
  }
  return {
    fit: 'no',
    speed: null,
    onProcessor: 1,
    headline: `Needs ${formatGB(totalBytes)} of memory; this computer has about ${formatGB(vram + ram)} usable for models.`,
  }
}
