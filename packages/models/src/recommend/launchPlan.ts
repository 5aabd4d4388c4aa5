import type { Backend, CatalogModel, CatalogVariant, Fit, GpuLayers, HardwareInfo } from '../types/index.ts'
import { assess } from './assess.ts'
import { chooseBackend } from './chooseBackend.ts'
import { type MemoryNeed, memoryNeeded, usableVram } from './memoryNeeded.ts'

/** How to start one variant. */
export interface LaunchPlan {
  readonly fit: Fit
  readonly backend: Backend | null
  readonly context: number
  readonly gpuLayers: GpuLayers
  readonly memoryBytes: number
  readonly reason: string
}

interface Options {
  readonly excluded?: readonly Backend[]
  readonly context?: number
}

export function launchPlan(
  hardware: HardwareInfo,
  model: CatalogModel,
  variant: CatalogVariant,
  { excluded, context }: Options = {},
): LaunchPlan {
  const choice = chooseBackend(hardware, excluded)
  const { fit, reasons } = assess(model, variant, hardware, choice, context)
  const need = memoryNeeded(model, variant, context)
  return {
    fit,
    backend: choice.backend,
    context: need.context,
    gpuLayers:
      fit === 'gpu' ? 'all' : fit === 'split' ? sharedLayers(model, need, usableVram(choice.gpu)) : 0,
    memoryBytes: need.totalBytes,
    reason: reasons[0] ?? '',
  }
}

/** As many layers as the card has room for, but never all. */
function sharedLayers({ layers }: CatalogModel, need: MemoryNeed, vram: number): number {
  if (!layers) return 0
  const perLayer = (need.fileBytes + need.kvBytes) / layers
  const room = Math.floor((vram - need.computeBytes) / perLayer)
  return Math.max(0, Math.min(room, layers - 1))
}
