import {
  type Action,
  type ActionClass,
  type PolicyDecision,
  type ProviderState,
  type Task,
  type TaskState,
  TERMINAL_TASK_STATES,
  type ToolCallState,
  type Verification,
} from '@velmora/core/types'

/** What a lamp's colour says: at work, waits for the user, ended well, inactive, failed. */
export type Tone = 'live' | 'attention' | 'ok' | 'idle' | 'danger'

/** How a state is shown: its word and its lamp. */
export interface StatusInfo {
  readonly label: string
  readonly tone: Tone
  /** A halo around the lamp. */
  readonly lit?: boolean
  /** The halo breathes. */
  readonly pulse?: boolean
  /** Only the ring of the lamp. */
  readonly hollow?: boolean
}

export const TASK_STATE_LABELS: Readonly<Record<TaskState, StatusInfo>> = {
  draft: { label: 'Draft', tone: 'idle', hollow: true },
  queued: { label: 'Queued', tone: 'live', hollow: true },
  planning: { label: 'Planning', tone: 'live', lit: true, pulse: true },
  running: { label: 'Running', tone: 'live', lit: true, pulse: true },
  awaiting_approval: { label: 'Needs your approval', tone: 'attention', lit: true },
  awaiting_clarification: { label: 'Has a question', tone: 'attention', lit: true },
  waiting_for_resource: { label: 'Waiting', tone: 'attention', hollow: true },
  paused: { label: 'Paused', tone: 'idle', hollow: true },
  completed: { label: 'Completed', tone: 'ok' },
  failed: { label: 'Failed', tone: 'danger' },
  cancelled: { label: 'Cancelled', tone: 'idle' },
}

export const STEP_STATE_LABELS: Readonly<Record<ToolCallState, StatusInfo>> = {
  proposed: { label: 'Proposed', tone: 'idle', hollow: true },
  awaiting_approval: { label: 'Waiting for your approval', tone: 'attention', lit: true },
  awaiting_answer: { label: 'Waiting for your answer', tone: 'attention', lit: true },
  awaiting_subtask: { label: 'Waiting for the specialist', tone: 'live', hollow: true },
  approved: { label: 'Approved', tone: 'live', hollow: true },
  denied: { label: 'Denied by Velmora', tone: 'danger', hollow: true },
  rejected: { label: 'Rejected by you', tone: 'idle' },
  waiting_for_resource: { label: 'Waiting for the mouse and keyboard', tone: 'attention', hollow: true },
  executing: { label: 'Running', tone: 'live', lit: true, pulse: true },
  succeeded: { label: 'Done', tone: 'ok' },
  failed: { label: 'Failed', tone: 'danger' },
  uncertain: { label: 'Outcome unknown — it may or may not have happened', tone: 'attention' },
  cancelled: { label: 'Cancelled', tone: 'idle' },
}

export const VERIFICATION_LABELS: Readonly<Record<Verification, StatusInfo>> = {
  verified: { label: 'Verified', tone: 'ok' },
  partially_verified: { label: 'Partly verified', tone: 'attention' },
  unverified: { label: 'Not verified', tone: 'idle', hollow: true },
  failed: { label: 'Could not complete', tone: 'danger' },
}

export const PROVIDER_STATE_LABELS: Readonly<Record<ProviderState, StatusInfo>> = {
  ready: { label: 'Ready', tone: 'ok' },
  starting: { label: 'Starting', tone: 'live', lit: true, pulse: true },
  degraded: { label: 'Restarting', tone: 'attention', lit: true },
  failed: { label: 'Not available', tone: 'danger' },
  stopped: { label: 'Not running', tone: 'idle', hollow: true },
  unsupported: { label: 'Not supported here', tone: 'idle', hollow: true },
}

export const ACTION_CLASS_WORDS: Readonly<Record<ActionClass, string>> = {
  observe: 'look',
  navigate: 'navigate',
  input: 'input',
  write_local: 'save',
  delete: 'delete',
  execute: 'run',
  communicate: 'send',
  publish: 'publish',
  purchase: 'purchase',
  install: 'install',
  security: 'security',
  credential: 'credential',
  system: 'system',
}

/** A draft is neither open nor finished. */
export const OPEN_TASK_STATES: readonly TaskState[] = [
  'queued',
  'planning',
  'running',
  'awaiting_approval',
  'awaiting_clarification',
  'waiting_for_resource',
  'paused',
]
export const FINISHED_TASK_STATES = TERMINAL_TASK_STATES
export const RESUMABLE_TASK_STATES: readonly TaskState[] = ['paused', 'waiting_for_resource']
export const BUSY_TASK_STATES: readonly TaskState[] = ['queued', 'planning', 'running']

export const taskStateLabel = (state: TaskState): StatusInfo => TASK_STATE_LABELS[state]

/** The same of a task whose result is known: "Completed" says that all was done. */
export function taskLabel({ state, result, cause }: Pick<Task, 'state' | 'result' | 'cause'>): StatusInfo {
  if (cause?.kind === 'undone') return { label: 'Not everything was done', tone: 'attention' }
  return result?.onlyAnswered ? { label: 'Answered', tone: 'idle' } : taskStateLabel(state)
}

export const stepStateLabel = (state: ToolCallState): StatusInfo => STEP_STATE_LABELS[state]

/** The same of a step, of which not all wait for the mouse and keyboard. Its task says what else is in use. */
export function stepLabel(state: ToolCallState, action: Pick<Action, 'needsForeground'> | null): StatusInfo {
  const label = stepStateLabel(state)
  const isForOther = state === 'waiting_for_resource' && !action?.needsForeground
  return isForOther ? { ...label, label: 'Waiting for its turn' } : label
}

export const verificationStatus = (verification: Verification): StatusInfo =>
  VERIFICATION_LABELS[verification]
export const providerStateLabel = (state: ProviderState): StatusInfo => PROVIDER_STATE_LABELS[state]
export const actionClassWord = (actionClass: ActionClass): string => ACTION_CLASS_WORDS[actionClass]

export const isOpenTask = (state: TaskState): boolean => OPEN_TASK_STATES.includes(state)
export const canPauseTask = (state: TaskState): boolean => isOpenTask(state) && state !== 'paused'
export const isFinishedTask = (state: TaskState): boolean => FINISHED_TASK_STATES.includes(state)

export function decisionText({ effect, reason }: Pick<PolicyDecision, 'effect' | 'reason'>): string {
  const verdict = effect === 'allow' ? 'Allowed' : effect === 'ask' ? 'Asked you first' : 'Denied'
  return `${verdict} — ${reason}`
}

export function activityText(activity: {
  readonly automationEnabled: boolean
  readonly running: number
  readonly waiting: number
}): string {
  if (!activity.automationEnabled) return 'Automation is off'
  const parts = []
  if (activity.running > 0) parts.push(`${activity.running} running`)
  if (activity.waiting > 0) parts.push(`${activity.waiting} waiting for you`)
  return parts.join(', ') || 'Nothing running'
}
