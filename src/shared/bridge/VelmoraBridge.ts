import type { AccountMethods } from './account.ts'
import type { AgentMethods } from './agents.ts'
import type { ApplicationMethods } from './application.ts'
import type { CodeMethods } from './code.ts'
import type { ConnectionMethods } from './connections.ts'
import type { CouncilMethods } from './council.ts'
import type { DeviceMethods } from './devices.ts'
import type { DiscoveryMethods } from './discovery.ts'
import type { DraftMethods } from './drafts.ts'
import type { AppEvent } from './events.ts'
import type { FileMethods } from './files.ts'
import type { LiveInterfaceMethods } from './liveInterface.ts'
import type { ModelMethods } from './models.ts'
import type { NodeMethods } from './node.ts'
import type { ObservationMethods } from './observation.ts'
import type { PerformanceMethods } from './performance.ts'
import type { ScheduleMethods } from './schedules.ts'
import type { SettingsMethods } from './settings.ts'
import type { ApprovalMethods, QuestionMethods, TaskMethods } from './tasks.ts'
import type { UpdateMethods } from './updates.ts'

/** The object `velmora` in the page's global scope. A refused request rejects with a sentence for the user. */
export interface VelmoraBridge
  extends TaskMethods,
    ApprovalMethods,
    QuestionMethods,
    SettingsMethods,
    AccountMethods,
    ApplicationMethods,
    AgentMethods,
    CodeMethods,
    ConnectionMethods,
    CouncilMethods,
    DeviceMethods,
    DiscoveryMethods,
    DraftMethods,
    FileMethods,
    LiveInterfaceMethods,
    ModelMethods,
    NodeMethods,
    ObservationMethods,
    PerformanceMethods,
    ScheduleMethods,
    UpdateMethods {
  onEvent(listener: (event: AppEvent) => void): () => void
}
