import type { CatalogModel, CatalogVariant, GpuInfo, HardwareInfo } from '../types/index.ts'

const GIB = 2 ** 30
const VRAM_RESERVE = GIB
/** Left to the system and its programs. */
export const RAM_RESERVE = 4 * GIB
/** Assumed for a token of conversation when nobody measured it. */
const KV_FALLBACK_BYTES_PER_TOKEN = 256 * 1024
const MIN_COUNTED_CONTEXT = 256

/** The memory that one variant takes with a conversation of `context` tokens. */
export interface MemoryNeed {
  readonly fileBytes: number
  readonly kvBytes: number
  readonly computeBytes: number
  readonly totalBytes: number
  readonly context: number
  readonly kvEstimated: boolean
}

export function memoryNeeded(
  model: CatalogModel,
  { sizeBytes }: CatalogVariant,
  asked = model.defaultContext,
): MemoryNeed {
  const context = Math.max(MIN_COUNTED_CONTEXT, Math.min(Math.floor(asked), model.nativeContext))
  const kvBytes = (model.kvBytesPerToken ?? KV_FALLBACK_BYTES_PER_TOKEN) * context
  const computeBytes = computeBufferBytes(sizeBytes)
  return {
    fileBytes: sizeBytes,
    kvBytes,
    computeBytes,
    totalBytes: sizeBytes + kvBytes + computeBytes,
    context,
    kvEstimated: model.kvBytesPerToken === null,
  }
}

/** What models may take of a card's memory. */
export function usableVram(gpu: GpuInfo | null): number {
  return Math.max(0, ((gpu?.vramBytes ?? 0) - VRAM_RESERVE) * 0.9)
}

/** What they may take of the computer's own. */
export function usableRam({ ramBytes }: HardwareInfo): number {
  return Math.max(0, (ramBytes - RAM_RESERVE) * 0.75)
}

function computeBufferBytes(fileBytes: number): number {
  if (fileBytes > 16 * GIB) return GIB
  return fileBytes > 8 * GIB ? 0.75 * GIB : 0.5 * GIB
}
