import { OPEN_TASK_STATES, type SqliteStore, type TaskFilter } from '@velmora/core'
import { RECENT_CONVERSATIONS, type TaskView } from '../../shared/bridge/index.ts'
import { summaryView } from './views.ts'

/** The newest tasks and, however old they are, those that haven't ended or that a recent conversation leads to. */
export function listedTasks(store: SqliteStore, filter: TaskFilter): readonly TaskView[] {
  const newest = store.listTaskSummaries(filter)
  const older = filter.states
    ? []
    : [
        ...store.listTaskSummaries({ parentId: null, states: OPEN_TASK_STATES }),
        ...store.listLatestTasks(RECENT_CONVERSATIONS),
      ]
  const tasks = new Map([...newest, ...older].map(task => [task.id, task]))
  return [...tasks.values()].map(summaryView)
}
