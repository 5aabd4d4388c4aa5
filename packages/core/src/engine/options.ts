import { DEFAULT_APPROVAL_TTL_MS } from '../approvals/ApprovalService.ts'
import { DEFAULT_RESULT_MAX_CHARS } from '../tools/resultText.ts'
import { DEFAULT_TASK_BUDGET, type TaskBudget } from '../types/task.ts'

export interface TaskEngineOptions {
  /** Run slots in all. */
  readonly maxConcurrentTasks: number
  readonly maxConcurrentPerAgent: number
  /** After this long, a task that only waits for a program leaves its slot to others. */
  readonly programSlotMs: number
  readonly maxTokensPerStep: number
  /** How long a task may hold the mouse and keyboard without using them. */
  readonly foregroundIdleReleaseMs: number
  /** Reminders in one run before a turn without tool calls ends the task. */
  readonly nudgeLimit: number
  readonly approvalTtlMs: number
  readonly resultMaxChars: number
  /** For tasks whose request and agent set no budget. */
  readonly defaultBudget: TaskBudget
  readonly modelRetryLimit: number
  readonly housekeepingIntervalMs: number
}

export const DEFAULT_OPTIONS: TaskEngineOptions = {
  maxConcurrentTasks: 3,
  maxConcurrentPerAgent: 1,
  programSlotMs: 15_000,
  maxTokensPerStep: 16_000,
  foregroundIdleReleaseMs: 60_000,
  nudgeLimit: 2,
  approvalTtlMs: DEFAULT_APPROVAL_TTL_MS,
  resultMaxChars: DEFAULT_RESULT_MAX_CHARS,
  defaultBudget: DEFAULT_TASK_BUDGET,
  modelRetryLimit: 1,
  housekeepingIntervalMs: 5_000,
}
