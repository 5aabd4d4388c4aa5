import { type TaskState, TERMINAL_TASK_STATES } from '../types/task.ts'
import type { ToolCallState } from '../types/toolCall.ts'

/** Which states a task may move to from where it is. */
export const TRANSITIONS: Readonly<Record<TaskState, readonly TaskState[]>> = {
  draft: ['queued', 'cancelled'],
  queued: ['planning', 'running', 'paused', 'cancelled', 'failed'],
  planning: [
    'running',
    'awaiting_approval',
    'awaiting_clarification',
    'waiting_for_resource',
    'paused',
    'failed',
    'cancelled',
    'completed',
  ],
  running: [
    'queued',
    'awaiting_approval',
    'awaiting_clarification',
    'waiting_for_resource',
    'paused',
    'failed',
    'cancelled',
    'completed',
  ],
  awaiting_approval: ['queued', 'paused', 'cancelled', 'failed'],
  awaiting_clarification: ['queued', 'paused', 'cancelled', 'failed'],
  waiting_for_resource: ['queued', 'paused', 'cancelled', 'failed'],
  paused: ['queued', 'cancelled', 'failed'],
  failed: [],
  cancelled: [],
  completed: [],
}

/** The states that a global stop pauses. */
export const ACTIVE_STATES: readonly TaskState[] = [
  'queued',
  'planning',
  'running',
  'waiting_for_resource',
  'awaiting_approval',
  'awaiting_clarification',
]

/** A call in one of these is never taken up again. */
export const RESOLVED_CALL_STATES: readonly ToolCallState[] = [
  'succeeded',
  'failed',
  'denied',
  'rejected',
  'cancelled',
  'uncertain',
]

/** The others: such a call still has something to come. */
export const OPEN_CALL_STATES: readonly ToolCallState[] = [
  'proposed',
  'awaiting_approval',
  'awaiting_answer',
  'awaiting_subtask',
  'waiting_for_resource',
  'executing',
  'approved',
]

/** A waiting task holds no run slot; whatever ends its wait queues it again. */
export type WaitingState = 'awaiting_approval' | 'awaiting_clarification' | 'waiting_for_resource'

/** Staying in a state is always allowed. */
export function canMove(from: TaskState, to: TaskState): boolean {
  return from === to || TRANSITIONS[from].includes(to)
}

export function hasEnded(state: TaskState): boolean {
  return TERMINAL_TASK_STATES.includes(state)
}

/** Whether the task is at work in a run of its own. */
export function isAtWork(state: TaskState): boolean {
  return state === 'planning' || state === 'running'
}
