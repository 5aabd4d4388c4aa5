import type { Task } from '../types/task.ts'

/** Why a task stands still, for the user. Who only has to wait is not asked to resume it. */
export function whyPaused({
  stateReason,
  passingReason,
}: Pick<Task, 'stateReason' | 'passingReason'>): string {
  const reason = stateReason ?? ''
  if (!passingReason) return reason
  const withoutRequest = reason.replace(/, then resume\.$/, '.').replace(/ Resume [^.]*\.$/, '')
  return `${withoutRequest} The task will go on by itself.`
}
