import { freemem } from 'node:os'
import { execProbe } from '../hardware/execProbe.ts'
import type { InstalledRuntime } from '../runtime/RuntimeState.ts'
import type { GpuLayers } from '../types/index.ts'

const TIMEOUT_MS = 30_000

/** How many bytes are free where a model with so many layers on the graphics card has its conversation. */
export async function freeMemory(
  { serverPath }: Pick<InstalledRuntime, 'serverPath'>,
  gpuLayers: GpuLayers,
): Promise<number> {
  if (gpuLayers === 0) return freemem()
  const { stdout, stderr } = await execProbe(serverPath, ['--list-devices'], TIMEOUT_MS)
  const cards = [...`${stdout}\n${stderr}`.matchAll(/(\d+) MiB free/g)]
  return Math.max(0, ...cards.map(([, mib]) => Number(mib) * 2 ** 20))
}
