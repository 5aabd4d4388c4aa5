import type { PauseReason } from './task.ts'

/** From where the user stopped everything. */
export type StopSource = 'window' | 'shortcut' | 'tray' | 'device'

/** The limit that a task has reached, with what was used of it. */
export type ReachedLimit =
  | { readonly limit: 'task_cost' | 'all_day'; readonly usedUsd: number; readonly ofUsd: number }
  | {
      readonly limit: 'agent_day'
      readonly usedUsd: number
      readonly ofUsd: number
      readonly agentId: string
      readonly agentName: string
    }
  | { readonly limit: 'steps'; readonly used: number; readonly of: number }
  | { readonly limit: 'time'; readonly usedMinutes: number; readonly ofMinutes: number }

/**
 * Why a task stands still, waits or has failed: the kind, and what its sentences name. Whoever adds one gives it its
 * words in `causeWords`; nothing reads those again to learn what happened.
 */
export type TaskCause = (
  | { readonly kind: 'paused_by_user' | 'closed' | 'restarted' | 'ended_twice' | 'step_cut_off' }
  | { readonly kind: 'approval_expired' | 'not_saved' | 'damaged_database' | 'schedule_off' }
  | { readonly kind: 'stopped'; readonly source: StopSource; readonly reason: string }
  | ({ readonly kind: 'budget' } & ReachedLimit)
  /** The screen is locked or the computer sleeps, as `reason` says. */
  | { readonly kind: 'desktop_away'; readonly reason: string }
  /** A tool gave way to the user. */
  | { readonly kind: 'gave_way'; readonly reason: PauseReason; readonly detail: string }
  /** The model can't be asked now, in the words of whoever knows why. */
  | ModelTrouble
  | { readonly kind: 'key_rejected' }
  | { readonly kind: 'answers_break_off'; readonly times: number }
  | WithoutResult
  | RepeatedFailure
  | RepeatedStep
  | { readonly kind: 'resource'; readonly resource: string; readonly holder: string }
  | PausedSpecialist
  /** The rest end a task. */
  | { readonly kind: 'undone'; readonly steps: readonly UndoneStep[] }
  | { readonly kind: 'refused'; readonly category: string | null; readonly explanation: string | null }
  | { readonly kind: 'request_refused'; readonly detail: string }
  /** Something that should never happen, before or in a run. */
  | { readonly kind: 'fault'; readonly during: 'start' | 'run'; readonly detail: string }
) & {
  /** The step before may have taken effect, so that the task doesn't go on by itself. */
  readonly lastStepUnsure?: true
}

/**
 * The model ended its turns with nothing, or was cut off: while it only thought or repeated itself, or because the task
 * left it no room to answer.
 */
export interface WithoutResult {
  readonly kind: 'no_answer' | 'only_thinks' | 'in_circles' | 'no_room'
  readonly times: number
  readonly isLocal: boolean
}

/** The task waits for one that it delegated, and that waits for the user. */
export interface PausedSpecialist {
  readonly kind: 'specialist_paused'
  readonly taskId: string
  readonly agentName: string
  /** In the words for the user, and in those of its record. */
  readonly why: string
  readonly recorded: string
  /** Its last step may have taken effect already, which the user finds out at that task. */
  readonly isToCheck: boolean
}

/** What an agent tried to change and didn't. */
export interface UndoneStep {
  readonly what: string
  /** "unsure" where it may have happened all the same. */
  readonly how: 'failed' | 'denied' | 'rejected' | 'unsure'
}

/** The model did the same again and again, and each time it came to the same. */
export interface RepeatedStep {
  readonly kind: 'repeated_step'
  readonly times: number
  readonly step: string
  readonly isLocal: boolean
  /** The model's last words. */
  readonly said: string
}

export interface ModelTrouble {
  readonly kind: 'model'
  /** Whole sentences, the last of which may ask to resume the task. */
  readonly message: string
  /** The same for somebody who has nothing to resume. */
  readonly plain?: string
}

/** The model did the same in vain, again and again. */
export interface RepeatedFailure {
  readonly kind: 'repeated_failure'
  readonly times: number
  readonly tool: string
  /** What the step was to do; null when the model wrote it so that it can't be carried out. */
  readonly step: string | null
  readonly error: string
  readonly isLocal: boolean
  /** The model's last words. */
  readonly said: string
}
