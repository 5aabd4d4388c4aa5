import { hasEnded } from '../engine/states.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { TaskSummary } from '../store/taskLists.ts'
import { TASK_STATES } from '../types/task.ts'
import type { Schedule } from './records.ts'

const OPEN_STATES = TASK_STATES.filter(state => state !== 'draft' && !hasEnded(state))

/** What a schedule has started and what has not ended yet, the newest first. */
export function openRuns(store: SqliteStore, { id }: Pick<Schedule, 'id'>): TaskSummary[] {
  return store
    .listTaskSummaries({ states: OPEN_STATES, parentId: null })
    .filter(({ origin }) => origin.kind === 'schedule' && origin.scheduleId === id)
}
