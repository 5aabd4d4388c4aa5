import type { AiStatus } from '../../src/shared/bridge/index.ts'
import type { ModelAction } from './useModelAction.ts'

/** What every part of the models page can do, and whether it may just now. The same object until that changes. */
export interface ModelControls extends Pick<ModelAction, 'act' | 'busy'> {
  readonly mainState: AiStatus['server']['state']
  readonly companionStarting: boolean
  /** Asks what a download takes, which the user then confirms. */
  readonly planDownload: (modelId: string, variantId: string) => void
  /** Without a question, for a button that says what it takes. */
  readonly downloadNow: (modelId: string, variantId: string) => void
  readonly planEngine: () => void
  /** Tries the faster engines again that did not work here. */
  readonly retryEngine: () => void
  readonly openDetails: (modelId: string) => void
}
