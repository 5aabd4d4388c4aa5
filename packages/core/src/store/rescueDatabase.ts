import { existsSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { DatabaseSync, type SQLInputValue } from 'node:sqlite'
import { isDamage } from './DamagedDatabase.ts'
import { MIGRATIONS } from './migrations.ts'

export interface Rescue {
  /** The damaged file. */
  readonly keptAs: string
  /** Whether something could not be read any more. */
  readonly hasLost: boolean
}

/**
 * Makes a new database of all that can still be read of a damaged one, whose file is kept beside it. Fails when not even
 * the names of its tables can be read; then nothing has changed.
 */
export function rescueDatabase(file: string, now = new Date()): Rescue {
  const fresh = freshFile(file)
  rmSync(fresh, { force: true })
  const damaged = new DatabaseSync(file)
  const rescued = new DatabaseSync(fresh)
  const close = () => {
    damaged.close()
    rescued.close()
  }
  let hasLost: boolean
  try {
    hasLost = copyAll(damaged, rescued)
  } catch (error) {
    close()
    rmSync(fresh, { force: true })
    throw error
  }
  close()
  const keptAs = `${file.replace(/\.db$/, '')} damaged ${now.toISOString().slice(0, 19).replaceAll(':', '-')}.db`
  renameSync(file, keptAs)
  finishRescue(file, keptAs)
  return { keptAs, hasLost }
}

/** Also ends what a power cut interrupted. To be called before the file is opened. */
export function finishRescue(file: string, keptAs = `${file} damaged`): void {
  if (existsSync(file) || !existsSync(freshFile(file))) return
  // Its latest commits, which would be taken for those of the new one.
  if (existsSync(`${file}-wal`)) renameSync(`${file}-wal`, `${keptAs}-wal`)
  rmSync(`${file}-shm`, { force: true })
  renameSync(freshFile(file), file)
  rmSync(noteFile(file), { force: true })
}

/** Remembers for the next start that a part of the file can't be read. */
export function noteDamage(file: string): void {
  writeFileSync(noteFile(file), '')
}

export function hasDamage(file: string): boolean {
  return existsSync(noteFile(file))
}

const freshFile = (file: string) => `${file}.rescued`
const noteFile = (file: string) => `${file}.damaged`

/** Gives whether anything was lost. */
function copyAll(from: DatabaseSync, to: DatabaseSync): boolean {
  const made = from
    .prepare("SELECT type, name, sql FROM sqlite_schema WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite_%'")
    .all()
    .map(({ type, name, sql }) => ({ type, name: String(name), sql: String(sql) }))
  const tables = made.filter(({ type }) => type === 'table')
  to.exec('BEGIN')
  for (const { sql } of tables) to.exec(sql)
  const lost = tables.filter(({ name }) => !copyTable(from, to, name))
  for (const { type, sql } of made) if (type !== 'table') to.exec(sql)
  if (lost.some(({ name }) => name === 'schema_version')) {
    const version = versionOf(new Set(made.map(({ name }) => name)))
    to.prepare('INSERT INTO schema_version (version) VALUES (?)').run(version)
  }
  to.exec('COMMIT')
  return lost.length > 0
}

/** Where it isn't told any more: the version whose tables and indexes are all there. */
function versionOf(names: ReadonlySet<unknown>): number {
  const plain = new DatabaseSync(':memory:')
  try {
    const later = MIGRATIONS.find(({ sql }) => {
      plain.exec(sql)
      const expected = plain.prepare("SELECT name FROM sqlite_schema WHERE name NOT LIKE 'sqlite_%'").all()
      return expected.some(({ name }) => !names.has(name))
    })
    return (later?.version ?? MIGRATIONS.length + 1) - 1
  } finally {
    plain.close()
  }
}

const MOST_AT_ONCE = 256

/** Gives whether all rows could be read. */
function copyTable(from: DatabaseSync, to: DatabaseSync, table: string): boolean {
  const columns = to.prepare('SELECT name FROM pragma_table_info(?)').all(table)
  const names = ['rowid', ...columns.map(({ name }) => `"${name}"`)]
  const insert = to.prepare(`INSERT OR IGNORE INTO "${table}" (${names}) VALUES (${names.map(() => '?')})`)
  const select = from.prepare(
    `SELECT ${names} FROM "${table}" NOT INDEXED WHERE rowid > ? ORDER BY rowid LIMIT ?`,
  )
  /** Nothing where a page can't be read. */
  const read = (after: number, count: number): SQLInputValue[][] | undefined => {
    try {
      return select.all(after, count).map(row => Object.values(row))
    } catch (error) {
      if (isDamage(error)) return undefined
      throw error
    }
  }
  let isWhole = true
  let after = -1
  for (let count = MOST_AT_ONCE; ; ) {
    const rows = read(after, count)
    if (rows) {
      if (rows.length === 0) return isWhole
      for (const row of rows) if (!isSound(row) || insert.run(...row).changes === 0) isWhole = false
      count = Math.min(2 * count, MOST_AT_ONCE)
    } else if (count > 1) {
      count = Math.floor(count / 2)
      continue
    }
    const next = rows ? Number(rows.at(-1)?.[0]) : readableAfter(after, at => read(at, 1) !== undefined)
    if (!rows) isWhole = false
    // A damaged page may lead back to an earlier one.
    if (next === undefined || next <= after) return false
    after = next
  }
}

/** The next place behind which rows can be read again, if there is one. */
function readableAfter(start: number, isReadable: (at: number) => boolean): number | undefined {
  let [bad, good] = [start, start + 1]
  while (!isReadable(good)) {
    if (good > Number.MAX_SAFE_INTEGER / 4) return undefined
    ;[bad, good] = [good, good + 2 * (good - start)]
  }
  while (good - bad > 1) {
    const middle = Math.floor((bad + good) / 2)
    if (isReadable(middle)) good = middle
    else bad = middle
  }
  return good
}

/** A text that isn't what it was, such as a record that is no JSON, would be in the way of all others. */
function isSound(row: readonly SQLInputValue[]): boolean {
  return row.every(value => {
    if (typeof value !== 'string') return true
    if (value.includes('\0')) return false
    if (!/^[[{]/.test(value)) return true
    try {
      JSON.parse(value)
      return true
    } catch {
      return false
    }
  })
}
