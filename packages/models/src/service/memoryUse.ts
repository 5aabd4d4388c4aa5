import { chooseBackend } from '../recommend/chooseBackend.ts'
import type { LaunchPlan } from '../recommend/launchPlan.ts'
import { type MemoryNeed, RAM_RESERVE } from '../recommend/memoryNeeded.ts'
import type { Backend, HardwareInfo } from '../types/index.ts'

/** What a running model takes, in bytes. */
export interface MemoryUse {
  readonly vram: number
  readonly ram: number
}

export const NO_MEMORY: MemoryUse = { vram: 0, ram: 0 }

export function memoryUse({ fit, gpuLayers, memoryBytes }: LaunchPlan, layers: number): MemoryUse {
  if (fit === 'gpu') return { vram: memoryBytes, ram: 0 }
  if (fit !== 'split' || gpuLayers === 'all' || !layers) return { vram: 0, ram: memoryBytes }
  const vram = Math.round((memoryBytes * gpuLayers) / layers)
  return { vram, ram: memoryBytes - vram }
}

/**
 * What interrupted conversations may take of the system's memory. Without it, one question elsewhere makes a task's
 * next step read everything anew, which takes minutes on a processor.
 */
export function keptBytes(
  { ramBytes }: HardwareInfo,
  running: readonly MemoryUse[],
  { kvBytes }: Pick<MemoryNeed, 'kvBytes'>,
): number {
  const free = running.reduce((left, { ram }) => left - ram, ramBytes - RAM_RESERVE)
  return Math.max(0, Math.min(2 * kvBytes, free / 3))
}

/** This computer as another model finds it, beside those that run. */
export function hardwareLeft(
  hardware: HardwareInfo,
  uses: readonly MemoryUse[],
  excluded: readonly Backend[],
): HardwareInfo {
  const vram = uses.reduce((sum, use) => sum + use.vram, 0)
  const ram = uses.reduce((sum, use) => sum + use.ram, 0)
  const { backend, gpu } = chooseBackend(hardware, excluded)
  // A Mac's graphics take their memory from the computer's.
  const shared = backend === 'metal' ? vram : 0
  return {
    ...hardware,
    ramBytes: Math.max(0, hardware.ramBytes - ram - shared),
    gpus: hardware.gpus.map(card =>
      card === gpu ? { ...card, vramBytes: Math.max(0, (card.vramBytes ?? 0) - vram) } : card,
    ),
  }
}
