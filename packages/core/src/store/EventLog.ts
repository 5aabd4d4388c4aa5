import { newId } from '@velmora/ground'
import type { TaskEvent, TaskEventData, TaskEventKind } from '../types/events.ts'
import type { Database } from './Database.ts'

/** What happened in each task, in its order. Nothing in it changes. */
export class EventLog {
  readonly #db: Database

  constructor(db: Database) {
    this.#db = db
  }

  append<Kind extends TaskEventKind>(taskId: string, kind: Kind, data: TaskEventData[Kind]): TaskEvent
  append(taskId: string, kind: TaskEventKind, data: TaskEventData[TaskEventKind]): object {
    const id = newId('evt')
    const at = new Date().toISOString()
    return this.#db.exclusive(() => {
      const seq = (this.#db.recall<number>('last events', taskId) ?? this.#last(taskId)) + 1
      const sql = 'INSERT INTO events (id, task_id, seq, at, kind, data) VALUES (?, ?, ?, ?, ?, ?)'
      this.#db.run(sql, id, taskId, seq, at, kind, JSON.stringify(data))
      this.#db.remember('last events', taskId, seq, taskId.length)
      return { id, taskId, seq, at, kind, data }
    })
  }

  /** All, or so many after that one. */
  list(taskId: string, afterSeq: number, limit: number): TaskEvent[] {
    return this.#db
      .all<{ id: string; seq: number; at: string; kind: TaskEventKind; data: string }>(
        'SELECT id, seq, at, kind, data FROM events WHERE task_id = ? AND seq > ? ORDER BY seq LIMIT ?',
        taskId,
        afterSeq,
        limit,
      )
      .map(({ id, seq, at, kind, data }) => ({ id, taskId, seq, at, kind, data: this.#db.parse(data) }))
  }

  /** Those of these kinds, of the task and of all that it delegated, as they came, whatever the clock said. */
  listFamily(taskId: string, kinds: readonly TaskEventKind[]): TaskEvent[] {
    // A plain join would go through the events of all tasks.
    const sql = `WITH RECURSIVE family (id) AS (
        SELECT ? UNION ALL SELECT tasks.id FROM tasks JOIN family ON parent_id = family.id
      )
      SELECT events.id, task_id AS taskId, seq, at, kind, data FROM family CROSS JOIN events ON task_id = family.id
      WHERE kind IN (${kinds.map(() => '?')}) ORDER BY events.rowid`
    return this.#db
      .all<Omit<TaskEvent, 'data'> & { readonly data: string }>(sql, taskId, ...kinds)
      .map(event => ({ ...event, data: this.#db.parse(event.data) }))
  }

  #last(taskId: string): number {
    const sql = 'SELECT COALESCE(MAX(seq), 0) AS seq FROM events WHERE task_id = ?'
    return this.#db.get<{ seq: number }>(sql, taskId)?.seq ?? 0
  }
}
