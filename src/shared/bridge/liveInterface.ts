import type { UiStatus } from '@velmora/updates/types'

export type { UiStatus } from '@velmora/updates/types'

export interface LiveInterfaceMethods {
  getUiStatus(): Promise<UiStatus>
  /** The page has drawn. A downloaded build that doesn't say so in time is given up. */
  uiReady(): Promise<void>
  /** Uses the build that waits, if there is one. */
  reloadUi(): Promise<void>
}
