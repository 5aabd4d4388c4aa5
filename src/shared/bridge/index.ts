import type { AccountMethods } from './account.ts'
import type { AgentMethods } from './agents.ts'
import type { ApplicationMethods } from './application.ts'
import type { CodeMethods } from './code.ts'
import type { ConnectionMethods } from './connections.ts'
import type { CouncilMethods } from './council.ts'
import type { DeviceMethods } from './devices.ts'
import type { DiscoveryMethods } from './discovery.ts'
import type { AppEvent } from './events.ts'
import type { LiveInterfaceMethods } from './liveInterface.ts'
import type { ModelMethods } from './models.ts'
import type { NodeMethods } from './node.ts'
import type { ObservationMethods } from './observation.ts'
import type { PerformanceMethods } from './performance.ts'
import type { ScheduleMethods } from './schedules.ts'
import type { SettingsMethods } from './settings.ts'
import type { ApprovalMethods, TaskMethods } from './tasks.ts'
import type { UpdateMethods } from './updates.ts'

export * from './account.ts'
export * from './agents.ts'
export * from './application.ts'
export * from './code.ts'
export type * from './connections.ts'
export * from './council.ts'
export * from './devices.ts'
export * from './discovery.ts'
export * from './events.ts'
export * from './firstRequests.ts'
export * from './liveInterface.ts'
export * from './methods.ts'
export * from './models.ts'
export * from './node.ts'
export * from './observation.ts'
export * from './performance.ts'
export * from './schedules.ts'
export * from './settings.ts'
export * from './tasks.ts'
export * from './updates.ts'
export * from './version.ts'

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
    AgentMethods,
    CodeMethods,
    ConnectionMethods,
    CouncilMethods,
    DeviceMethods,
    DiscoveryMethods,
    LiveInterfaceMethods,
    ModelMethods,
    NodeMethods,
    ObservationMethods,
    PerformanceMethods,
    ScheduleMethods,
    UpdateMethods {
  onEvent(listener: (event: AppEvent) => void): () => void
}
