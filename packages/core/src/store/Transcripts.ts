import type { Json } from '@velmora/ground/json'
import type { TranscriptMessage } from '../agent/contract.ts'
import type { Database } from './Database.ts'
import type { StoredMessage } from './records.ts'

const KIND = 'transcripts'

interface Known {
  readonly messages: StoredMessage[]
  size: number
}

/**
 * The transcript of each task. Messages are only ever appended, so one that was read lately grows with them: a model
 * step costs the same however long the conversation has become.
 */
export class Transcripts {
  readonly #db: Database

  constructor(db: Database) {
    this.#db = db
  }

  /** Gives the message's position, from 0. */
  append(taskId: string, { role, content }: TranscriptMessage): number {
    return this.#db.exclusive(() => {
      const known = this.#read(taskId)
      const seq = (known.messages.at(-1)?.seq ?? -1) + 1
      const text = JSON.stringify(content)
      this.#db.run(
        'INSERT INTO task_messages (task_id, seq, role, content, created_at) VALUES (?, ?, ?, ?, ?)',
        taskId,
        seq,
        role,
        text,
        new Date().toISOString(),
      )
      known.messages.push({ seq, message: { role, content: JSON.parse(text) } })
      known.size += text.length
      this.#db.remember(KIND, taskId, known, known.size)
      return seq
    })
  }

  /** Only for a task that has ended: to a model, a conversation must stay as it was. */
  replace(taskId: string, seq: number, content: Json): void {
    const text = JSON.stringify(content)
    this.#db.run('UPDATE task_messages SET content = ? WHERE task_id = ? AND seq = ?', text, taskId, seq)
    this.#db.forget(KIND, taskId)
  }

  /** The list grows when a message is appended. */
  list(taskId: string): readonly StoredMessage[] {
    this.#db.refresh()
    return this.#read(taskId).messages
  }

  #read(taskId: string): Known {
    const recent = this.#db.recall<Known>(KIND, taskId)
    if (recent) return recent
    const rows = this.#db.all<{ seq: number; role: TranscriptMessage['role']; content: string }>(
      'SELECT seq, role, content FROM task_messages WHERE task_id = ? ORDER BY seq',
      taskId,
    )
    const messages = rows.map(({ seq, role, content }) => ({
      seq,
      message: { role, content: this.#db.parse(content) },
    }))
    const known = {
      messages,
      size: rows.reduce((sum, { content }) => sum + content.length, 0),
    }
    this.#db.remember(KIND, taskId, known, known.size)
    return known
  }
}
