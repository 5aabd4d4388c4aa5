import type { CodeEvent } from '@velmora/code/types'
import type { ProviderStatus, TaskEvent } from '@velmora/core/types'
import type { Council } from '@velmora/council/types'
import type { Route } from '../route.ts'
import type { UiStatus } from './liveInterface.ts'
import type { AiStatus, TryChatEvent } from './models.ts'
import type { NodeStatus } from './node.ts'
import type { ApprovalView, TaskView, ToolCallView } from './tasks.ts'
import type { UpdateStatus } from './updates.ts'

/** What the main process pushes to the page. Events without fields name something to read again. */
export type AppEvent =
  | CodeEvent
  | { readonly type: 'task.updated'; readonly task: TaskView }
  | { readonly type: 'task.reading'; readonly taskId: string; readonly share: number | null }
  | { readonly type: 'toolcall.updated'; readonly toolCall: ToolCallView }
  | { readonly type: 'approval.updated'; readonly approval: ApprovalView }
  | { readonly type: 'task.event'; readonly event: TaskEvent }
  | { readonly type: 'foreground.changed'; readonly ownerTaskId: string | null }
  | { readonly type: 'automation.changed'; readonly enabled: boolean; readonly reason: string }
  | { readonly type: 'app.engine'; readonly ready: true }
  /** Something that was begun in a text box, as `listDrafts` would give it now. */
  | { readonly type: 'draft.found'; readonly place: string; readonly draft: unknown }
  | { readonly type: 'app.providers'; readonly statuses: readonly ProviderStatus[] }
  | { readonly type: 'app.navigate'; readonly target: Route }
  | { readonly type: 'ai.status'; readonly status: AiStatus }
  | { readonly type: 'ai.chat'; readonly chat: TryChatEvent }
  | { readonly type: 'council.updated'; readonly council: Council }
  | { readonly type: 'node.status'; readonly status: NodeStatus }
  | { readonly type: 'updates.status'; readonly status: UpdateStatus }
  | { readonly type: 'ui.status'; readonly status: UiStatus }
  | {
      readonly type:
        | 'agents.changed'
        | 'connections.changed'
        | 'discovery.changed'
        | 'schedules.changed'
        | 'settings.changed'
        | 'account.changed'
        | 'devices.changed'
        | 'observation.changed'
    }
