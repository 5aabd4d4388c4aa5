import type { JsonRecord } from '@velmora/ground/json'
import type { Approval } from './approval.ts'
import type { Task } from './task.ts'
import type { ToolCall } from './toolCall.ts'

export type TaskEventKind =
  | 'task.created'
  | 'task.state'
  | 'tool.proposed'
  | 'tool.decision'
  | 'tool.started'
  | 'tool.finished'
  | 'verification'
  | 'approval.requested'
  | 'approval.decided'
  | 'clarification.requested'
  | 'clarification.answered'
  | 'agent.progress'
  | 'agent.message'
  | 'usage'
  | 'note'
  | 'lock'
  | 'error'

/** One entry of a task's stored history. Its data is redacted before it is stored. */
export interface TaskEvent {
  readonly id: string
  readonly taskId: string
  readonly seq: number
  readonly at: string
  readonly kind: TaskEventKind
  readonly data: JsonRecord
}

/** What the engine announces on its bus; never stored. */
export type EngineEvent =
  | { readonly type: 'task.updated'; readonly task: Task }
  | { readonly type: 'task.event'; readonly event: TaskEvent }
  | { readonly type: 'toolcall.updated'; readonly toolCall: ToolCall }
  | { readonly type: 'approval.updated'; readonly approval: Approval }
  | { readonly type: 'foreground.changed'; readonly ownerTaskId: string | null }
  | { readonly type: 'automation.changed'; readonly enabled: boolean; readonly reason: string }
