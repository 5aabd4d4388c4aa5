import { type SqliteStore, TASK_STATES, type TaskFilter, TERMINAL_TASK_STATES } from '@velmora/core'
import type { TaskView } from '../../shared/bridge/index.ts'
import { summaryView } from './views.ts'

const OPEN_STATES = TASK_STATES.filter(state => !TERMINAL_TASK_STATES.includes(state))

/** The newest tasks, and those that haven't ended, however old they are: nothing else would show them. */
export function listedTasks(store: SqliteStore, filter: TaskFilter): readonly TaskView[] {
  const newest = store.listTaskSummaries(filter)
  const listed = new Set(newest.map(({ id }) => id))
  const open = filter.states ? [] : store.listTaskSummaries({ parentId: null, states: OPEN_STATES })
  return [...newest, ...open.filter(({ id }) => !listed.has(id))].map(summaryView)
}
