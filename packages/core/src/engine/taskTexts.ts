import type { CompletionResult, PauseReason, Task } from '../types/task.ts'
import type { PausedSpecialist, TaskCause } from '../types/taskCause.ts'
import { hasToBeChecked, needsMending, whyPaused } from './whyPaused.ts'

/** Sent when the model ends a turn without any tool call. */
export const NUDGE =
  'Velmora: you ended your turn without calling task_complete. If the task is finished, call task_complete with evidence. If you need something from the user, call task_ask_user. Otherwise, continue working.'

export const CUT_OFF = 'Velmora: your reply was cut off at the output limit. Continue from where you stopped.'

export const GOT_NOWHERE =
  'Velmora: your reply reached the output limit without getting anywhere. Do not think it over again: take the next step now with one tool call, or ask the user with task_ask_user.'

/** What the model is told when a paused task goes on; nothing after an error, which was not its doing. */
export function resumeNote(reason: PauseReason | null): string | undefined {
  switch (reason) {
    case 'recovery_needed':
      return 'Velmora stopped while a step was running and has now restarted. Any step reported with status "unknown" may or may not have taken effect: observe the current state before repeating it.'
    case 'app_restarted':
      return 'Velmora was restarted while this task was running. The screen and applications may have changed: observe before acting.'
    case 'user_took_control':
      return 'The user took control of the mouse or keyboard, so the task was paused; it has now been resumed. Things on screen may have changed: observe before acting.'
    case 'screen_locked':
      return 'The screen was locked, so the task was paused; it has now been resumed. Observe the current state before acting.'
    case 'budget':
      return 'The task paused at its budget limit and the user resumed it. Work efficiently.'
    case 'user':
    case 'global_stop':
      return 'The user paused this task and has now resumed it. The screen or application state may have changed while paused: observe before acting.'
    case 'approval_expired':
      return 'An approval request expired while the task waited. If the action is still needed, it will be asked for again.'
    default:
      return undefined
  }
}

/** The state reason of a completed task. */
export function verificationLabel(result: CompletionResult): string {
  const accepted = result.evidence.filter(entry => entry.accepted).length
  const all = result.evidence.length
  switch (result.verification) {
    case 'verified':
      return `Verified: ${accepted} of ${all} criteria checked against recorded results.`
    case 'partially_verified':
      return `Partly verified: ${accepted} of ${all} criteria checked; review the rest.`
    default:
      return 'Not verified: the agent reported completion without evidence Velmora could check.'
  }
}

/** Why a task waits for the one it delegated, which may itself wait for another. */
export function waitingForChild(child: Task, agentName: string): string | TaskCause {
  if (child.cause?.kind === 'specialist_paused') return child.cause
  switch (child.state) {
    case 'paused':
      if (needsMending(child)) return pausedSpecialist(child, agentName)
      return `Waiting for ${agentName}, which is paused: ${child.stateReason || 'resume it to continue'}`
    case 'awaiting_approval':
    case 'awaiting_clarification':
      return `Waiting for ${agentName}, which needs you: ${child.stateReason ?? ''}`.trim()
    default:
      return `Waiting for ${agentName} to finish "${child.title}".`
  }
}

function pausedSpecialist(child: Task, agentName: string): PausedSpecialist {
  return {
    kind: 'specialist_paused',
    taskId: child.id,
    agentName,
    why: whyPaused(child),
    recorded: child.stateReason ?? '',
    isToCheck: hasToBeChecked(child),
  }
}
