import type { Database } from './Database.ts'
import type { SqlValue } from './driver.ts'
import { RecordText } from './RecordText.ts'

type Columns<T> = Readonly<Record<string, (record: T) => SqlValue>>

export interface TableDescription<T> {
  readonly name: string
  /** What an error calls one record: "Task". */
  readonly label: string
  /** Columns that repeat a member of the record and are written once. */
  readonly fixed?: Columns<T>
  /** Columns that repeat a member of the record and follow its changes. */
  readonly current?: Columns<T>
  /** Members besides the id that no change reaches. */
  readonly kept?: readonly (keyof T & string)[]
  /** The member that tells when the record changed last. */
  readonly stamp?: keyof T & string
}

/** From here on a record's text is kept for its next change, because writing it out whole would take long. */
const LONG_TEXT = 4_000

/** A record as it stands in its row. */
interface Known<T> {
  readonly record: T
  readonly text?: RecordText | undefined
}

/**
 * A table whose rows hold whole records as JSON text, next to the few columns that are searched or ordered on. A
 * change writes only the changed members' text anew, and a record that was read lately is not parsed again.
 *
 * `Base` is what this package knows of a record. Where there is more to it, its owner names the full type.
 */
export class RecordTable<Base extends { readonly id: string }> {
  readonly #db: Database
  readonly #description: TableDescription<Base>
  readonly #current: [name: string, column: (record: Base) => SqlValue][]
  readonly #insertSql: string
  readonly #upsertSql: string

  constructor(db: Database, description: TableDescription<Base>) {
    const { name, fixed = {}, current = {} } = description
    const following = [...Object.keys(current), 'data']
    const columns = ['id', ...Object.keys(fixed), ...following]
    this.#db = db
    this.#description = description
    this.#current = Object.entries(current)
    this.#insertSql = `INSERT INTO ${name} (${columns}) VALUES (${columns.map(() => '?')})`
    this.#upsertSql = `${this.#insertSql} ON CONFLICT (id) DO UPDATE SET ${following.map(column => `${column} = excluded.${column}`)}`
  }

  insert(record: Base): void {
    const data = JSON.stringify(record)
    this.#db.run(this.#insertSql, ...this.#columns(record), data)
    this.#remember(record.id, { record: JSON.parse(data) }, data.length)
  }

  /** Inserts, or replaces the record with this id, which keeps its fixed columns and its place among the rows. */
  upsert(record: Base): void {
    this.#db.run(this.#upsertSql, ...this.#columns(record), JSON.stringify(record))
    this.#forget(record.id)
  }

  get<T extends Base>(id: string): T | null {
    this.#db.refresh()
    return this.#read<T>(id)?.record ?? null
  }

  /** The records of the rows that `tail` selects, in its order: "WHERE … ORDER BY …". */
  list<T extends Base>(tail: string, ...parameters: SqlValue[]): T[] {
    this.#db.refresh()
    return this.#db
      .all<{ id: string }>(`SELECT id FROM ${this.#description.name} ${tail}`, ...parameters)
      .flatMap(({ id }) => this.#read<T>(id)?.record ?? [])
  }

  /** Lays the patch's members over the stored ones, one level deep. Absent members change nothing. */
  update<T extends Base>(id: string, patch: Partial<T>): T {
    const { name, label, kept = [], stamp } = this.#description
    return this.#db.exclusive(() => {
      const known = this.#read<T>(id)
      if (!known) throw new Error(`${label} ${id} not found.`)
      const changes = JSON.parse(JSON.stringify(patch))
      for (const member of ['id', ...kept]) if (member in changes) delete changes[member]
      if (stamp) changes[stamp] = new Date().toISOString()
      const record: T = { ...known.record, ...changes }
      // The kept text is ahead of its row from here until the row is written.
      this.#forget(id)
      known.text?.set(changes)
      const whole = known.text ? undefined : JSON.stringify(record)
      const text = known.text ?? (whole && whole.length > LONG_TEXT ? new RecordText(record) : undefined)
      const data = text?.bytes ?? whole ?? ''
      // An index is written anew whenever its column is named, and that costs more than the row.
      const moved = this.#current.filter(([, column]) => column(record) !== column(known.record))
      const assignments = [...moved.map(([column]) => `${column} = ?`), 'data = CAST(? AS TEXT)']
      const sql = `UPDATE ${name} SET ${assignments} WHERE id = ?`
      this.#db.run(sql, ...moved.map(([, column]) => column(record)), data, id)
      this.#remember(id, { record, text }, data.length + (text?.room ?? 0))
      return record
    })
  }

  delete(id: string): void {
    this.#db.run(`DELETE FROM ${this.#description.name} WHERE id = ?`, id)
    this.#forget(id)
  }

  #read<T extends Base>(id: string): Known<T> | undefined {
    const recent = this.#db.recall<Known<T>>(this.#description.name, id)
    if (recent) return recent
    const row = this.#db.get<{ data: string }>(`SELECT data FROM ${this.#description.name} WHERE id = ?`, id)
    if (!row) return undefined
    const known: Known<T> = { record: this.#db.parse(row.data) }
    this.#remember(id, known, row.data.length)
    return known
  }

  /** All but the last, which holds the record. */
  #columns(record: Base): SqlValue[] {
    const { fixed = {}, current = {} } = this.#description
    const columns = [...Object.values(fixed), ...Object.values(current)]
    return [record.id, ...columns.map(column => column(record))]
  }

  #remember(id: string, known: Known<Base>, size: number): void {
    this.#db.remember(this.#description.name, id, known, size)
  }

  #forget(id: string): void {
    this.#db.forget(this.#description.name, id)
  }
}
