import type { AiStatus } from '../../src/shared/bridge/index.ts'

/** Why every download would be refused: nothing that can be fetched is known to run models on this computer. */
export function whyNoDownloads({ hardware, hardwareProblem, runtime }: AiStatus): string | null {
  if (!runtime || runtime.active || runtime.choice.supported) return null
  return (!hardware && hardwareProblem) || runtime.choice.reason
}
