import type { TranscriptMessage } from '../agent/contract.ts'
import type { Database } from './Database.ts'
import type { StoredMessage } from './records.ts'

interface Known {
  readonly messages: readonly StoredMessage[]
  readonly size: number
}

/**
 * The transcript of each task. Messages are only ever appended, so a transcript that was read lately is extended
 * by what is new: a model step costs the same however long the conversation has become.
 */
export class Transcripts {
  readonly #db: Database

  constructor(db: Database) {
    this.#db = db
  }

  /** Gives the message's position, from 0. */
  append(taskId: string, { role, content }: TranscriptMessage): number {
    return this.#db.exclusive(() => {
      const sql = 'SELECT MAX(seq) AS last FROM task_messages WHERE task_id = ?'
      const seq = (this.#db.get<{ last: number | null }>(sql, taskId)?.last ?? -1) + 1
      this.#db.run(
        'INSERT INTO task_messages (task_id, seq, role, content, created_at) VALUES (?, ?, ?, ?, ?)',
        taskId,
        seq,
        role,
        JSON.stringify(content),
        new Date().toISOString(),
      )
      return seq
    })
  }

  list(taskId: string): readonly StoredMessage[] {
    this.#db.refresh()
    const key = `transcript/${taskId}`
    const known = this.#db.recall<Known>(key) ?? { messages: [], size: 0 }
    const rows = this.#db.all<{ seq: number; role: TranscriptMessage['role']; content: string }>(
      'SELECT seq, role, content FROM task_messages WHERE task_id = ? AND seq > ? ORDER BY seq',
      taskId,
      known.messages.at(-1)?.seq ?? -1,
    )
    if (rows.length === 0) return known.messages
    const newer = rows.map(({ seq, role, content }) => ({
      seq,
      message: { role, content: JSON.parse(content) },
    }))
    const messages = [...known.messages, ...newer]
    const size = rows.reduce((sum, row) => sum + row.content.length, known.size)
    this.#db.remember(key, { messages, size }, size)
    return messages
  }
}
