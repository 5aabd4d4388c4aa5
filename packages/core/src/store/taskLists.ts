import type { CompletedCount, Task, TaskState } from '../types/task.ts'
import { condition, equals, oneOf, where } from './conditions.ts'
import type { Database } from './Database.ts'
import type { TaskFilter } from './records.ts'

/** A task as lists show it: without what only the model needs, which is by far the most of it. */
export type TaskSummary = Omit<Task, 'systemPrompt' | 'toolSpecs' | 'pendingNotes'>

export interface EndedFilter {
  /** A task that left something undone counts as failed, whatever its state. */
  readonly as?: TaskState
  /** The last one that is known. */
  readonly after?: Pick<Task, 'id' | 'updatedAt'>
  readonly limit: number
}

/** What follows the table's name to select tasks, the newest first. */
export function selectTasks({ states, agentId, rootId, parentId, follows, limit }: TaskFilter) {
  const { sql, values } = where(
    oneOf('state', states),
    equals('agent_id', agentId),
    equals('root_id', rootId),
    equals('follows', follows),
    // The plus keeps SQLite from gathering all top tasks by their index when only the newest are wanted.
    parentId === null ? condition('+parent_id IS NULL') : undefined,
    typeof parentId === 'string' ? condition('parent_id = ?', parentId) : undefined,
  )
  const order = `${sql} ORDER BY created_at DESC, id DESC`
  return limit
    ? condition(`${order} LIMIT ?`, ...values, Math.max(1, Math.trunc(limit)))
    : condition(order, ...values)
}

/** Left to itself, SQLite would gather all top tasks first. The condition is that of the index, word for word. */
const ENDED_TASKS = 'tasks INDEXED BY tasks_ended'
const ENDED = "parent_id IS NULL AND state IN ('completed', 'failed', 'cancelled')"

const UNDONE = `instr(data, '"cause":{"kind":"undone"')`
const UNDONE_TASKS = `SELECT rowid FROM tasks INDEXED BY tasks_undone WHERE parent_id IS NULL AND ${UNDONE}`

const KIND = 'task summaries'

/** Reads tasks for lists. SQLite leaves the rest out, several times as fast as they could be read whole. */
export class TaskSummaries {
  readonly #db: Database

  constructor(db: Database) {
    this.#db = db
  }

  list(filter: TaskFilter): TaskSummary[] {
    this.#db.refresh()
    const { sql, values } = selectTasks(filter)
    return this.#db
      .all<{ id: string }>(`SELECT id FROM tasks ${sql}`, ...values)
      .flatMap(({ id }) => this.#read(id) ?? [])
  }

  /** Tasks of the user that have ended, the latest first. */
  listEnded({ as, after, limit }: EndedFilter): TaskSummary[] {
    this.#db.refresh()
    const { sql, values } = where(
      condition(ENDED),
      as === 'failed' ? condition(`(state = 'failed' OR rowid IN (${UNDONE_TASKS}))`) : equals('state', as),
      as === 'completed' ? condition(`rowid NOT IN (${UNDONE_TASKS})`) : undefined,
      after &&
        condition(
          'updated_at <= ? AND (updated_at < ? OR id < ?)',
          after.updatedAt,
          after.updatedAt,
          after.id,
        ),
    )
    const order = 'ORDER BY updated_at DESC, id DESC LIMIT ?'
    return this.#db
      .all<{ id: string }>(`SELECT id FROM ${ENDED_TASKS} ${sql} ${order}`, ...values, limit)
      .flatMap(({ id }) => this.#read(id) ?? [])
  }

  /** The latest task of each conversation, and of each schedule, newest first. */
  listLatest(limit: number): TaskSummary[] {
    this.#db.refresh()
    // Of a group with a maximum, SQLite gives the row that holds it.
    const sql = `SELECT id, max(created_at) AS latest FROM tasks INDEXED BY tasks_threads
      WHERE parent_id IS NULL GROUP BY coalesce(thread, id) ORDER BY latest DESC LIMIT ?`
    return this.#db.all<{ id: string }>(sql, limit).flatMap(({ id }) => this.#read(id) ?? [])
  }

  /** How many tasks of the user were completed, ever and since that time. */
  countCompleted(since: string): CompletedCount {
    const { sql, values } = where(condition(ENDED), equals('state', 'completed'))
    const counts = 'COUNT(*) AS ever, COUNT(CASE WHEN updated_at >= ? THEN 1 END) AS recently'
    return (
      this.#db.get(`SELECT ${counts} FROM ${ENDED_TASKS} ${sql}`, since, ...values) ?? {
        ever: 0,
        recently: 0,
      }
    )
  }

  listBefore(id: string): TaskSummary[] {
    this.#db.refresh()
    // Each join is one way: from a task to the one that it follows, and from each to those that follow it.
    const sql = `WITH RECURSIVE
        back (id, follows) AS (
          SELECT id, follows FROM tasks WHERE id = ?
          UNION SELECT tasks.id, tasks.follows FROM back CROSS JOIN tasks ON tasks.id = back.follows
        ),
        conversation (id) AS (
          SELECT id FROM back UNION SELECT tasks.id FROM conversation CROSS JOIN tasks ON tasks.follows = conversation.id
        )
      SELECT tasks.id FROM conversation CROSS JOIN tasks ON tasks.id = conversation.id
      WHERE tasks.rowid < (SELECT rowid FROM tasks WHERE id = ?) ORDER BY tasks.rowid`
    return this.#db.all<{ id: string }>(sql, id, id).flatMap(row => this.#read(row.id) ?? [])
  }

  /** To be called with every change of the task. */
  forget(id: string): void {
    this.#db.forget(KIND, id)
  }

  #read(id: string): TaskSummary | undefined {
    const recent = this.#db.recall<TaskSummary>(KIND, id)
    if (recent) return recent
    const row = this.#db.get<{ summary: string }>(
      "SELECT json_remove(data, '$.systemPrompt', '$.toolSpecs', '$.pendingNotes') AS summary FROM tasks WHERE id = ?",
      id,
    )
    if (!row) return undefined
    const summary: TaskSummary = this.#db.parse(row.summary)
    this.#db.remember(KIND, id, summary, row.summary.length)
    return summary
  }
}
