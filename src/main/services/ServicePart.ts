import type { Off, TrayItem } from '@velmora/platform'
import type { AppContext } from '../app/AppContext.ts'
import type { BridgeFamily } from '../bridge/registerIpc.ts'

/** One service of the application with all that belongs to it, so that adding it takes one place. */
export interface ServicePart {
  readonly name: string
  /** The service itself, for those who look for it with `findService`. */
  readonly service?: object
  /** What the page can ask of it. */
  bridge?(app: AppContext): BridgeFamily
  /** Joins it to the application, whose window, notices and quit it may use from then on, until it is released. */
  attach?(app: AppContext): Off
  /** `isClosed` turns true when a quit begins meanwhile: nothing further may be started then. */
  start?(isClosed: () => boolean): Promise<void> | void
  stop?(): Promise<void> | void
  /** The screen was unlocked, or the computer woke up: time for what was due meanwhile. */
  wake?(): void
  /** What it adds to the tray's menu at this moment; `AppContext.statusChanged` has it read again. */
  tray?(): readonly TrayItem[]
}

/** The service of that class, unless nobody built one. */
export function findService<Service extends object>(
  parts: readonly ServicePart[],
  kind: abstract new (...args: never[]) => Service,
): Service | undefined {
  for (const { service } of parts) if (service instanceof kind) return service
  return undefined
}
