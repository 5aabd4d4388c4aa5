import { existsSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { DatabaseSync } from 'node:sqlite'
import { copyTable } from './copyTable.ts'
import { Losses } from './Losses.ts'
import { MIGRATIONS, SCHEMA_VERSION } from './migrations.ts'

export interface Rescue {
  /** The damaged file. */
  readonly keptAs: string
  /** What could not be read any more, as the user knows it. */
  readonly lost: readonly string[]
}

/**
 * Makes a new database of all that can still be read of a damaged one, whose file is kept beside it. Fails when not even
 * the names of its tables can be read; then nothing has changed.
 */
export function rescueDatabase(file: string, now = new Date()): Rescue {
  const fresh = freshFile(file)
  rmSync(fresh, { force: true })
  const damaged = openDamaged(file)
  const rescued = new DatabaseSync(fresh)
  const close = () => {
    damaged.close()
    rescued.close()
  }
  let lost: readonly string[]
  try {
    lost = copyAll(file, damaged, rescued)
  } catch (error) {
    close()
    rmSync(fresh, { force: true })
    throw error
  }
  close()
  const keptAs = `${file.replace(/\.db$/, '')} damaged ${now.toISOString().slice(0, 19).replaceAll(':', '-')}.db`
  renameSync(file, keptAs)
  finishRescue(file, keptAs)
  return { keptAs, lost }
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

/** So that SQLite reads what it can of a file whose end is missing, and of one that lacks the names of some tables. */
function openDamaged(file: string): DatabaseSync {
  const damaged = new DatabaseSync(file, { defensive: false })
  damaged.exec('PRAGMA writable_schema = ON')
  try {
    damaged.exec('PRAGMA wal_checkpoint(TRUNCATE)')
  } catch {
    // The latest commits stay beside the file, where they are read, too.
  }
  return damaged
}

/** A table or an index. */
interface Made {
  readonly type: string
  readonly name: string
  readonly sql: string
}

function copyAll(file: string, from: DatabaseSync, to: DatabaseSync): readonly string[] {
  const found = madeIn(from)
  const { version, made } = ownSchema(found, versionIn(from))
  const own = new Map(made.map(each => [each.name, each]))
  const sound = found.filter(each => isSound(each, own.get(each.name)))
  const wanted = [...new Map([...made, ...sound].map(each => [each.name, each])).values()]
  const create = ({ name, sql }: Made) => {
    try {
      to.exec(sql)
    } catch {
      // Its text isn't what it was.
      to.exec(own.get(name)?.sql ?? '')
    }
  }
  const losses = new Losses()
  to.exec('BEGIN')
  for (const table of wanted.filter(({ type }) => type === 'table')) {
    create(table)
    copyTable({ file, from, to }, table.name, losses)
  }
  for (const index of wanted.filter(({ type }) => type !== 'table')) create(index)
  settleVersion(to, version)
  const lost = losses.named(to)
  to.exec('COMMIT')
  return lost
}

/** Whether a text is as it was. A newer Velmora may have added something to it, but takes nothing away. */
function isSound({ sql }: Made, own: Made | undefined): boolean {
  const words = own?.sql.match(/\w+/g) ?? []
  return /^[\x20-\x7E\s]*$/.test(sql) && words.every(word => sql.includes(word))
}

function madeIn(database: DatabaseSync): Made[] {
  const rows = database
    .prepare("SELECT type, name, sql FROM sqlite_schema WHERE sql IS NOT NULL AND name NOT LIKE 'sqlite_%'")
    .all()
  return rows.map(({ type, name, sql }) => ({ type: String(type), name: String(name), sql: String(sql) }))
}

/** What the file says itself; 0 where that can't be read any more. */
function versionIn(database: DatabaseSync): number {
  try {
    const told = database.prepare('SELECT MAX(version) AS newest FROM schema_version').get()
    return Number(told?.newest ?? 0)
  } catch {
    return 0
  }
}

/** The newest version that the file tells, or of which it has anything, and all that belongs to it. */
function ownSchema(
  found: readonly Made[],
  told: number,
): { readonly version: number; readonly made: readonly Made[] } {
  const names = new Set(found.map(({ name }) => name))
  const plain = new DatabaseSync(':memory:')
  try {
    plain.exec(SCHEMA_VERSION)
    let [version, made] = [0, madeIn(plain)]
    for (const migration of MIGRATIONS) {
      const before = new Set(madeIn(plain).map(({ name }) => name))
      plain.exec(migration.sql)
      const now = madeIn(plain)
      const isThere = now.some(({ name }) => !before.has(name) && names.has(name))
      if (isThere || migration.version <= told) [version, made] = [migration.version, now]
    }
    if (version === 0) throw new Error('None of the tables in it can be read.')
    return { version, made }
  } finally {
    plain.close()
  }
}

/** A newer Velmora may have changed the file, so what it says itself holds as long as no version lacks. */
function settleVersion(database: DatabaseSync, least: number): void {
  const told = database
    .prepare('SELECT MAX(version) AS newest, COUNT(DISTINCT version) AS count FROM schema_version')
    .get()
  if (told && told.newest === told.count && Number(told.newest) >= least) return
  database.exec('DELETE FROM schema_version')
  database.prepare('INSERT INTO schema_version (version) VALUES (?)').run(least)
}
