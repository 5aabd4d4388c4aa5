import { diskNeeded } from '@velmora/download'
import type { CatalogModel, CatalogVariant, Fit, HardwareInfo, Speed, VariantFit } from '../types/index.ts'
import type { BackendChoice } from './chooseBackend.ts'
import { formatGB } from './formatGB.ts'
import { type MemoryNeed, memoryNeeded, usableRam, usableVram } from './memoryNeeded.ts'

/** How one variant would run here, and how it compares to others. */
export interface Assessment extends VariantFit {
  /** Higher is better. */
  readonly score: number
  readonly diskOk: boolean
  /** The licence has to be accepted before the download. */
  readonly acceptance: boolean
  /** How much of what it needs lies on the graphics card. */
  readonly gpuShare: number
}

/** With less than this left on the card, sharing the work between card and processor is no gain. */
const MIN_SPLIT_VRAM = 2 ** 30
/** The largest file that still answers at a bearable pace on the processor. */
const CPU_MODERATE_FILE = 2.5 * 2 ** 30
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
  const { headline, ...running } = placement(need, hardware, choice)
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
    score: (model.parameters / (model.moe ? 2 : 1)) * (QUANT_QUALITY[variant.id] ?? OTHER_QUALITY),
    diskOk,
    acceptance,
  }
}

interface Placement {
  readonly fit: Fit
  readonly speed: Speed | null
  readonly gpuShare: number
  readonly headline: string
}

function placement(need: MemoryNeed, hardware: HardwareInfo, choice: BackendChoice): Placement {
  const { totalBytes, fileBytes } = need
  const gpu = choice.backend === 'cpu' ? null : choice.gpu
  const vram = usableVram(gpu)
  const ram = usableRam(hardware)
  if (gpu && totalBytes <= vram)
    return {
      fit: 'gpu',
      speed: 'fast',
      gpuShare: 1,
      headline: `Fits in your ${formatGB(gpu.vramBytes ?? 0)} graphics memory with ${formatGB(vram - totalBytes)} to spare.`,
    }
  if (gpu && vram >= MIN_SPLIT_VRAM && totalBytes <= vram + ram) {
    const gpuShare = vram / totalBytes
    return {
      fit: 'split',
      speed: gpuShare >= 0.75 ? 'moderate' : 'slow',
      gpuShare,
      headline: `Needs ${formatGB(totalBytes)}: about ${formatGB(vram)} goes on the graphics card and the rest in system memory, which is slower.`,
    }
  }
  if (totalBytes <= ram) {
    const speed = fileBytes <= CPU_MODERATE_FILE ? 'moderate' : 'slow'
    const lead = gpu ? 'Too big for the graphics card; runs' : 'Runs'
    const pace = speed === 'moderate' ? 'slower than on a graphics card' : 'slow'
    return {
      fit: 'cpu',
      speed,
      gpuShare: 0,
      headline: `${lead} on the processor using ${formatGB(totalBytes)} of the ${formatGB(ram)} of memory available for models; replies are ${pace}.`,
    }
  }
  return {
    fit: 'no',
    speed: null,
    gpuShare: 0,
    headline: `Needs ${formatGB(totalBytes)} of memory; this computer has about ${formatGB(vram + ram)} usable for models.`,
  }
}
