import { closeSync, openSync, readSync } from 'node:fs'
import { DatabaseSync, type SQLOutputValue } from 'node:sqlite'

/**
 * The rows on all pages of a damaged file, read as if they were of this table. A damaged page can hide most of a table from
 * SQLite, whose other pages are whole: so each is taken for the table's only one, in a transaction that never ends well.
 * Rows of other tables come along, too.
 */
export function* strayRows(
  file: string,
  table: string,
  columns: readonly string[],
): Generator<readonly SQLOutputValue[], void> {
  const database = new DatabaseSync(file, { defensive: false })
  try {
    database.exec('PRAGMA writable_schema = ON; BEGIN')
    const names = ['rowid AS place', ...columns.map(name => `"${name}"`)]
    const lead = database.prepare('UPDATE sqlite_schema SET rootpage = ? WHERE name = ?')
    const select = database.prepare(`SELECT ${names} FROM "${table}" NOT INDEXED`)
    for (const page of rowPages(file, pageSizeOf(database))) {
      database.exec('PRAGMA writable_schema = ON')
      lead.run(page, table)
      // It reads anew where the table is.
      database.exec('PRAGMA writable_schema = RESET')
      yield* readable(() => select.all().map(row => Object.values(row)))
    }
  } catch {
    // Not even the names of the tables are whole.
  } finally {
    database.close()
  }
}

function readable<T>(read: () => readonly T[]): readonly T[] {
  try {
    return read()
  } catch {
    return []
  }
}

function pageSizeOf(database: DatabaseSync): number {
  return Number(database.prepare('PRAGMA page_size').get()?.page_size)
}

const OF_ROWS = 13
const FIRST_FREE = 32

/** The numbers of the pages that hold rows, but for those given up: there lies what was deleted, or was so before. */
function* rowPages(path: string, size: number): Generator<number, void> {
  const file = openSync(path, 'r')
  const page = Buffer.alloc(size)
  const read = (number: number) => readSync(file, page, 0, size, (number - 1) * size) > 0
  try {
    const free = new Set<number>()
    read(1)
    for (let next = page.readUInt32BE(FIRST_FREE); next > 0 && !free.has(next) && read(next); ) {
      free.add(next)
      const count = Math.min(page.readUInt32BE(4), size / 4 - 2)
      for (let index = 0; index < count; index++) free.add(page.readUInt32BE(8 + 4 * index))
      next = page.readUInt32BE(0)
    }
    for (let number = 2; read(number); number++) if (page[0] === OF_ROWS && !free.has(number)) yield number
  } finally {
    closeSync(file)
  }
}
