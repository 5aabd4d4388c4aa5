import type { Autonomy } from './agent.ts'
import type { TaskCause } from './taskCause.ts'

export const TASK_STATES = [
  'draft',
  'queued',
  'planning',
  'awaiting_clarification',
  'awaiting_approval',
  'running',
  'paused',
  'waiting_for_resource',
  'failed',
  'cancelled',
  'completed',
] as const
export type TaskState = (typeof TASK_STATES)[number]

/** A task in one of these never changes state again. */
export const TERMINAL_TASK_STATES: readonly TaskState[] = ['failed', 'cancelled', 'completed']
export const OPEN_TASK_STATES = TASK_STATES.filter(state => !TERMINAL_TASK_STATES.includes(state))

/** A tool's interrupt may give a reason of its own, which is stored unchanged; hence the open end. */
export type PauseReason =
  | 'user'
  | 'global_stop'
  | 'budget'
  | 'error'
  | 'approval_expired'
  | 'screen_locked'
  | 'app_restarted'
  | 'recovery_needed'
  | 'user_took_control'
  | (string & {})

/**
 * What keeps a task from working and ends without the user: no connection, a busy or broken service, a model on this
 * computer that is still loading or isn't running, a key that can't be read or was refused, a full disk, a restart of
 * Velmora, or a budget for the day.
 */
export type PassingReason =
  | 'network'
  | 'rate_limit'
  | 'overloaded'
  | 'model_loading'
  | 'model_off'
  | 'disk_full'
  | 'restart'
  | 'daily_budget'

export type Execution = 'foreground' | 'background'

export type TaskOrigin =
  | { readonly kind: 'local' }
  | { readonly kind: 'remote'; readonly deviceId: string }
  | { readonly kind: 'schedule'; readonly scheduleId: string }
  | { readonly kind: 'delegation'; readonly parentTaskId: string }

export interface TaskBudget {
  /** Counted over the task and everything it delegated. */
  readonly maxCostUsd: number
  readonly maxSteps: number
  readonly maxDurationMs: number
}

export const DEFAULT_TASK_BUDGET: TaskBudget = { maxCostUsd: 2, maxSteps: 60, maxDurationMs: 1_800_000 }

export interface TaskUsage {
  readonly costUsd: number
  readonly inputTokens: number
  readonly outputTokens: number
  readonly cacheReadTokens: number
  readonly cacheWriteTokens: number
  readonly modelCalls: number
  readonly toolCalls: number
  readonly activeMs: number
}

export const NO_USAGE: TaskUsage = {
  costUsd: 0,
  inputTokens: 0,
  outputTokens: 0,
  cacheReadTokens: 0,
  cacheWriteTokens: 0,
  modelCalls: 0,
  toolCalls: 0,
  activeMs: 0,
}

/** Targets that the user approved for one task, on top of its agent's grants. */
export interface GrantExtensions {
  readonly apps: readonly string[]
  readonly directories: readonly string[]
  readonly domains: readonly string[]
  /** Folders in which new plain texts need no question. */
  readonly newTextsIn?: readonly string[]
}

export interface ModelToolSpec {
  readonly name: string
  readonly description: string
  readonly inputSchema: Readonly<Record<string, unknown>>
}

export type Verification = 'verified' | 'partially_verified' | 'unverified' | 'failed'

export type CriterionEvidence = {
  readonly criterion: string
  readonly toolCallIds: readonly string[]
  readonly explanation: string
  readonly accepted: boolean
  readonly rejectionReason?: string
}

export interface CompletionResult {
  readonly summary: string
  readonly verification: Verification
  readonly evidence: readonly CriterionEvidence[]
  /** Nothing was looked at or changed for it. Absent in records of earlier versions. */
  readonly onlyAnswered?: true
}

export type ConversationStart = Pick<Task, 'id' | 'title'>

export type ConnectionName = { readonly id: string; readonly name: string }

export interface Task {
  readonly id: string
  /** The top task of the delegation tree; a top task's own id. */
  readonly rootId: string
  readonly parentId: string | null
  readonly depth: number
  readonly agentId: string
  readonly title: string
  readonly intent: string
  readonly successCriteria: readonly string[]
  readonly origin: TaskOrigin
  /** The task whose conversation this one goes on with. */
  readonly follows?: string
  /** The task that began the conversation, when it wasn't this one. */
  readonly conversation?: ConversationStart
  readonly state: TaskState
  /** One sentence, made of `cause` where there is one. */
  readonly stateReason: string | null
  /** Absent where the sentence says all, and in records of earlier versions. */
  readonly cause?: TaskCause | null
  readonly pauseReason: PauseReason | null
  /** Set only while the task is paused for something that passes by itself: then it goes on without the user. */
  readonly passingReason?: PassingReason | null
  /** Velmora ended without warning while the task was at work, and it has gone on by itself since. */
  readonly wasCutOff?: boolean
  readonly autonomy: Autonomy
  readonly grantExtensions: GrantExtensions
  readonly execution: Execution
  readonly budget: TaskBudget
  readonly usage: TaskUsage
  /** Notes for the model that it has not seen yet. */
  readonly pendingNotes: readonly string[]
  /** What the user wrote to the task that its model has not seen yet. */
  readonly unread?: readonly string[]
  /** The next four are fixed at the task's first run. The prompt and the tools are let go of when the task ends. */
  readonly systemPrompt: string | null
  readonly toolNames: readonly string[]
  readonly toolSpecs: readonly ModelToolSpec[]
  readonly model: string | null
  /** The connection whose tools take most of the room, where those of connections leave the model less than half. */
  readonly crowdedBy?: ConnectionName | null
  readonly result: CompletionResult | null
  readonly error: string | null
  readonly createdAt: string
  readonly updatedAt: string
  readonly startedAt: string | null
  readonly endedAt: string | null
}

/** How many tasks of the user were completed, in all and since a time that was asked for. */
export type CompletedCount = { readonly ever: number; readonly recently: number }
