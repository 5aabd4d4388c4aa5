import type { Database } from './Database.ts'
import type { SqlValue } from './driver.ts'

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
}

/** The JSON text of each member, `"name":value`, encoded as it is stored. */
type MemberTexts = Map<string, Buffer>

/** A record as it stands in its row. Once it has been changed, its members' texts are kept for the next time. */
interface Known<T> {
  readonly record: T
  readonly members?: MemberTexts
}

/**
 * A table whose rows hold whole records as JSON text, next to the few columns that are searched or ordered on. A
 * change writes only the changed members' text anew, and a record that was read lately is not parsed again.
 *
 * `Base` is what the table itself reads of a record. The service that owns the records names their full type.
 */
export class RecordTable<Base extends { readonly id: string }> {
  readonly #db: Database
  readonly #description: TableDescription<Base>
  readonly #insertSql: string
  readonly #upsertSql: string
  readonly #updateSql: string

  constructor(db: Database, description: TableDescription<Base>) {
    const { name, fixed = {}, current = {} } = description
    const following = [...Object.keys(current), 'data']
    const columns = ['id', ...Object.keys(fixed), ...following]
    this.#db = db
    this.#description = description
    this.#insertSql = `INSERT INTO ${name} (${columns}) VALUES (${columns.map(() => '?')})`
    this.#upsertSql = `${this.#insertSql} ON CONFLICT (id) DO UPDATE SET ${following.map(column => `${column} = excluded.${column}`)}`
    const assignments = [...Object.keys(current).map(column => `${column} = ?`), 'data = CAST(? AS TEXT)']
    this.#updateSql = `UPDATE ${name} SET ${assignments} WHERE id = ?`
  }

  insert(record: Base): void {
    this.#db.run(this.#insertSql, ...this.#row(record))
  }

  /** Inserts, or replaces the record with this id, which keeps its fixed columns and its place among the rows. */
  upsert(record: Base): void {
    this.#db.run(this.#upsertSql, ...this.#row(record))
    this.#db.forget(this.#key(record.id))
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
    const { label, current = {}, kept = [] } = this.#description
    return this.#db.transaction(() => {
      const known = this.#read<T>(id)
      if (!known) throw new Error(`${label} ${id} not found.`)
      const changes = memberTexts(patch)
      for (const key of ['id', ...kept]) changes.delete(key)
      const members = known.members ?? memberTexts(known.record)
      for (const [key, text] of changes) members.set(key, text)
      const data = objectText(members)
      const record: T = { ...known.record, ...JSON.parse(objectText(changes).toString()) }
      this.#db.run(this.#updateSql, ...Object.values(current).map(column => column(record)), data, id)
      this.#db.remember(this.#key(id), { record, members }, data.length)
      return record
    })
  }

  delete(id: string): void {
    this.#db.run(`DELETE FROM ${this.#description.name} WHERE id = ?`, id)
    this.#db.forget(this.#key(id))
  }

  #read<T extends Base>(id: string): Known<T> | undefined {
    const key = this.#key(id)
    const recent = this.#db.recall<Known<T>>(key)
    if (recent) return recent
    const row = this.#db.get<{ data: string }>(`SELECT data FROM ${this.#description.name} WHERE id = ?`, id)
    if (!row) return undefined
    const known: Known<T> = { record: JSON.parse(row.data) }
    this.#db.remember(key, known, row.data.length)
    return known
  }

  #row(record: Base): SqlValue[] {
    const { fixed = {}, current = {} } = this.#description
    const columns = [...Object.values(fixed), ...Object.values(current)]
    return [record.id, ...columns.map(column => column(record)), JSON.stringify(record)]
  }

  #key(id: string): string {
    return `${this.#description.name}/${id}`
  }
}

function memberTexts(record: object): MemberTexts {
  const texts: MemberTexts = new Map()
  for (const [key, value] of Object.entries(record)) {
    const text = JSON.stringify(value)
    if (text !== undefined) texts.set(key, Buffer.from(`${JSON.stringify(key)}:${text}`))
  }
  return texts
}

function objectText(members: MemberTexts): Buffer {
  const parts = [...members.values()].flatMap((text, index) => (index === 0 ? [text] : [COMMA, text]))
  return Buffer.concat([OPEN, ...parts, CLOSE])
}

const [OPEN, COMMA, CLOSE] = [Buffer.from('{'), Buffer.from(','), Buffer.from('}')]
