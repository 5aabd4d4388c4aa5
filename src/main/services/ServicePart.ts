import type { AppContext } from '../app/AppContext.ts'
import type { BridgeFamily } from '../bridge/registerIpc.ts'

/** One service of the application with all that belongs to it, so that adding it takes one place. */
export interface ServicePart {
  readonly name: string
  /** What the page can ask of it. The page hears of its changes through `app.window.send`. */
  bridge?(app: AppContext): BridgeFamily
  /** `isClosed` turns true when a quit begins meanwhile: nothing further may be started then. */
  start?(isClosed: () => boolean): Promise<void> | void
  stop?(): Promise<void> | void
  /** The screen was unlocked, or the computer woke up: time for what was due meanwhile. */
  wake?(): void
}
