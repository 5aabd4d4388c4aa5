import type { Json } from '@velmora/ground/json'
import type { ModelUsage } from '../agent/contract.ts'
import type { PolicyDecision } from '../policy/rules.ts'
import type { ActionClass } from './action.ts'
import type { Approval, Decider } from './approval.ts'
import type { DecisionCause } from './decisionCause.ts'
import type { CompletionResult, PassingReason, PauseReason, Task, TaskState } from './task.ts'
import type { TaskCause } from './taskCause.ts'
import type { CallVerification, ToolCall, ToolCallState } from './toolCall.ts'

/** What the history of a task says of each kind of event. The page and paired devices read exactly these fields. */
export interface TaskEventData {
  'task.created': Pick<Task, 'title' | 'agentId' | 'origin' | 'execution'>
  'task.state': {
    readonly from: TaskState
    readonly to: TaskState
    readonly reason: string | null
    readonly pauseReason: PauseReason | null
    /** As in the task, when it goes on by itself. */
    readonly passingReason?: PassingReason
    readonly cause?: TaskCause
  }
  'tool.proposed': { readonly toolCallId: string; readonly tool: string; readonly input: Json }
  'tool.decision': {
    readonly toolCallId: string
    readonly tool: string
    readonly summary: string
    readonly class: ActionClass
    readonly effect: PolicyDecision['effect']
    readonly reason: string
    readonly layer: PolicyDecision['layer']
    readonly cause?: DecisionCause
  }
  'tool.started': {
    readonly toolCallId: string
    readonly tool: string
    readonly summary: string
    readonly foreground: boolean
  }
  'tool.finished': {
    readonly toolCallId: string
    readonly tool: string
    readonly state: ToolCallState
    readonly summary: string
    readonly error: string | null
    readonly verification: CallVerification | null
  }
  verification:
    | ({ readonly toolCallId: string } & CallVerification)
    /** How the task's result was graded as a whole. */
    | {
        readonly final: true
        readonly status: CompletionResult['verification']
        readonly evidence: CompletionResult['evidence']
      }
  'approval.requested': {
    readonly approvalId: string
    readonly toolCallId: string
    readonly summary: string
    readonly class: ActionClass
    readonly reason: string
  }
  'approval.decided': {
    readonly approvalId: string
    readonly decision: 'approve' | 'reject'
    readonly decidedBy: Decider
    readonly summary: string
    readonly note: string | null
  }
  'clarification.requested': {
    readonly toolCallId: string
    readonly question: string
    readonly options: readonly string[]
  }
  'clarification.answered': { readonly toolCallId: string }
  /** The user wrote to the task while it was open. */
  'user.message': { readonly message: string }
  'agent.progress': { readonly message: string }
  /** `note` marks words that the agent gave with a tool of its own, outside a turn's text. */
  'agent.message': { readonly message: string; readonly note?: true }
  usage: Pick<ModelUsage, 'costUsd' | 'model' | 'inputTokens' | 'outputTokens'>
  note: { readonly toolCallId: string; readonly message: string; readonly childTaskId?: string }
  /** The task gave something back: all it held at its end, or what it did not need for a while. */
  lock:
    | { readonly resources: readonly string[]; readonly released: true; readonly reason?: never }
    | { readonly resource: string; readonly released: true; readonly reason: 'idle' }
  error: { readonly message: string }
}

export type TaskEventKind = keyof TaskEventData

/** One entry of a task's stored history, of any kind or of the named one. Its data is redacted before it is stored. */
export type TaskEvent<Kind extends TaskEventKind = TaskEventKind> = {
  readonly [Each in Kind]: {
    readonly id: string
    readonly taskId: string
    readonly seq: number
    readonly at: string
    readonly kind: Each
    readonly data: TaskEventData[Each]
  }
}[Kind]

/** What the engine announces on its bus; never stored. */
export type EngineEvent =
  | { readonly type: 'task.updated'; readonly task: Task }
  | { readonly type: 'task.event'; readonly event: TaskEvent }
  /** How much of its latest request a task's model has read, from 0 to 1; null once it has answered. */
  | { readonly type: 'task.reading'; readonly taskId: string; readonly share: number | null }
  | { readonly type: 'toolcall.updated'; readonly toolCall: ToolCall }
  | { readonly type: 'approval.updated'; readonly approval: Approval }
  | { readonly type: 'foreground.changed'; readonly ownerTaskId: string | null }
  | { readonly type: 'automation.changed'; readonly enabled: boolean; readonly reason: string }
