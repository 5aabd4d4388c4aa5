import type { VelmoraBridge } from '../../src/shared/bridge/index.ts'

declare global {
  /** The page's only way out, there before its first script runs. */
  var velmora: VelmoraBridge
}

/** Nothing when the page was opened outside Velmora. */
export function findBridge(): VelmoraBridge | undefined {
  return globalThis.velmora
}
