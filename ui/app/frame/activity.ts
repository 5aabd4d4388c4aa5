import { stuckTasks } from '../../../src/shared/stuckTasks.ts'
import type { MarkState } from '../../kit/index.ts'
import type { AppSnapshot } from '../../store/snapshot.ts'
import { isOpenTask } from '../../text/index.ts'

export interface Activity {
  /** Approvals, questions and tasks that can't go on without the user. */
  readonly waiting: number
  /** Tasks at work. */
  readonly busy: number
  /** Tasks that aren't finished, whether at work or not. */
  readonly open: number
}

export function activityOf({ approvals, questions, tasks, automationEnabled }: AppSnapshot): Activity {
  const asking = [...approvals, ...questions]
  const atWork = tasks.filter(({ state }) => state === 'planning' || state === 'running').length
  const isQueued = tasks.some(({ state }) => state === 'queued')
  return {
    waiting: asking.length + stuckTasks(tasks, asking).length,
    // What only waits for its turn counts while it is about to get it.
    busy: automationEnabled ? atWork || Number(isQueued) : 0,
    open: tasks.filter(task => isOpenTask(task.state)).length,
  }
}

/** The activity tab that has something to show. */
export function activityTab({ waiting, open }: Activity): 'needs' | 'now' | 'done' {
  return waiting > 0 ? 'needs' : open > 0 ? 'now' : 'done'
}

export function markState(snapshot: AppSnapshot): MarkState {
  if (!snapshot.automationEnabled) return 'off'
  const { waiting, busy } = activityOf(snapshot)
  return waiting > 0 ? 'attention' : busy > 0 ? 'running' : 'idle'
}
