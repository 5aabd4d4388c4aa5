import type { AiStatus } from '../../src/shared/bridge/index.ts'

/** Why every download would be refused: nothing that could be fetched runs models on this computer. */
export function whyNoDownloads({ hardware, runtime }: AiStatus): string | null {
  if (!hardware || !runtime || runtime.active || runtime.choice.supported) return null
  return runtime.choice.reason
}
