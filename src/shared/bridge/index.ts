import type { AccountMethods } from './account.ts'
import type { ApplicationMethods } from './application.ts'
import type { AppEvent } from './events.ts'
import type { FrameMethods } from './services.ts'
import type { SettingsMethods } from './settings.ts'
import type { ApprovalMethods, TaskMethods } from './tasks.ts'

export * from './account.ts'
export * from './application.ts'
export * from './events.ts'
export * from './methods.ts'
export * from './services.ts'
export * from './settings.ts'
export * from './tasks.ts'

/** The version of the method list and the envelope, shared by the main process and the interface build. */
export const BRIDGE_VERSION = 4

export const REQUEST_CHANNEL_PREFIX = 'velmora:'
export const EVENT_CHANNEL = 'velmora:event'

/** The only thing a request ever answers. */
export type IpcResult<T = unknown> =
  { readonly ok: true; readonly value?: T } | { readonly ok: false; readonly error: string }

/** The object `velmora` in the page's global scope. A refused request rejects with a sentence for the user. */
export interface VelmoraBridge
  extends TaskMethods,
    ApprovalMethods,
    SettingsMethods,
    AccountMethods,
    ApplicationMethods,
    FrameMethods {
  onEvent(listener: (event: AppEvent) => void): () => void
}
