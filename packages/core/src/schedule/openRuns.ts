import type { SqliteStore } from '../store/SqliteStore.ts'
import type { TaskSummary } from '../store/taskLists.ts'
import { OPEN_TASK_STATES } from '../types/task.ts'
import type { Schedule } from './records.ts'

const STARTED_STATES = OPEN_TASK_STATES.filter(state => state !== 'draft')

/** What a schedule has started and what has not ended yet, the newest first. */
export function openRuns(store: SqliteStore, { id }: Pick<Schedule, 'id'>): TaskSummary[] {
  return store
    .listTaskSummaries({ states: STARTED_STATES, parentId: null })
    .filter(({ origin }) => origin.kind === 'schedule' && origin.scheduleId === id)
}
