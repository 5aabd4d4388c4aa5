import type { PassingReason, PauseReason, Task } from '../types/task.ts'
import type { TaskCause } from '../types/taskCause.ts'
import { causeWords, unsureWords } from './causeWords.ts'

/** The pauses that wait for the user. The user's own are none of them: nobody is told of what they did themselves. */
export const BLOCKING_PAUSES: readonly PauseReason[] = [
  'budget',
  'recovery_needed',
  'approval_expired',
  'error',
  'screen_locked',
  'user_took_control',
  'app_restarted',
]

/** Whether a task is paused until the user has set something right, or waits for one that is. */
export function needsMending({
  state,
  pauseReason,
  passingReason,
  cause,
}: Pick<Task, 'state' | 'pauseReason' | 'passingReason' | 'cause'>): boolean {
  if (state === 'waiting_for_resource') return cause?.kind === 'specialist_paused'
  // A model that is off waits for the user to start it.
  const passes = passingReason && passingReason !== 'model_off'
  return state === 'paused' && !passes && pauseReason !== null && BLOCKING_PAUSES.includes(pauseReason)
}

/** Whether the last step of a paused task may have taken effect, so that the user has to look before it goes on. */
export function hasToBeChecked({ pauseReason, cause }: Pick<Task, 'pauseReason' | 'cause'>): boolean {
  return pauseReason === 'recovery_needed' || cause?.lastStepUnsure === true
}

/** Why a task failed, for the user. */
export function whyFailed({
  cause,
  error,
  stateReason,
}: Pick<Task, 'cause' | 'stateReason'> & Partial<Pick<Task, 'error'>>): string {
  if (cause) return causeWords(cause).told
  return error || stateReason || 'The task stopped because of an error.'
}

/**
 * Why a task stands still, for the user; nothing when they paused it themselves. Who only has to wait is not asked to
 * resume it.
 */
export function whyPaused({
  stateReason,
  cause,
  passingReason,
}: {
  /** All there is where an earlier version paused the task. */
  readonly stateReason: string | null
  readonly cause?: TaskCause | null | undefined
  readonly passingReason?: PassingReason | null | undefined
}): string {
  const { told, waiting = told } = cause ? causeWords(cause) : { told: stateReason ?? '' }
  if (passingReason) return `${waiting} The task will go on by itself.`
  return cause?.lastStepUnsure ? unsureWords(waiting) : told
}
