import type { Task } from '../types/task.ts'
import { condition, equals, oneOf, where } from './conditions.ts'
import type { Database } from './Database.ts'
import type { TaskFilter } from './records.ts'

/** A task as lists show it: without what only the model needs, which is by far the most of it. */
export type TaskSummary = Omit<Task, 'systemPrompt' | 'toolSpecs' | 'pendingNotes'>

/** What follows the table's name to select tasks, the newest first. */
export function selectTasks({ states, agentId, rootId, parentId, limit }: TaskFilter) {
  const { sql, values } = where(
    oneOf('state', states),
    equals('agent_id', agentId),
    equals('root_id', rootId),
    // The plus keeps SQLite from gathering all top tasks by their index when only the newest are wanted.
    parentId === null ? condition('+parent_id IS NULL') : undefined,
    typeof parentId === 'string' ? condition('parent_id = ?', parentId) : undefined,
  )
  const order = `${sql} ORDER BY created_at DESC, id DESC`
  return limit
    ? condition(`${order} LIMIT ?`, ...values, Math.max(1, Math.trunc(limit)))
    : condition(order, ...values)
}

/** SQLite leaves the rest out, several times as fast as the tasks could be read whole. */
export function listTaskSummaries(db: Database, filter: TaskFilter): TaskSummary[] {
  const { sql, values } = selectTasks(filter)
  const summary = "json_remove(data, '$.systemPrompt', '$.toolSpecs', '$.pendingNotes')"
  return db
    .all<{ summary: string }>(`SELECT ${summary} AS summary FROM tasks ${sql}`, ...values)
    .map(row => JSON.parse(row.summary))
}
