import { closeSync, fstatSync, openSync, readSync } from 'node:fs'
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
  const last = Math.floor(fstatSync(file).size / size)
  const read = (number: number): Buffer => {
    const page = Buffer.alloc(size)
    try {
      readSync(file, page, 0, size, (number - 1) * size)
    } catch {
      // The disk can't read this one any more.
    }
    return page
  }
  try {
    const free = new Set<number>()
    for (let next = read(1).readUInt32BE(FIRST_FREE); next > 0 && next <= last && !free.has(next); ) {
      free.add(next)
      const list = read(next)
      const count = Math.min(list.readUInt32BE(4), size / 4 - 2)
      for (let index = 0; index < count; index++) free.add(list.readUInt32BE(8 + 4 * index))
      next = list.readUInt32BE(0)
    }
    for (let number = 2; number <= last; number++)
      if (!free.has(number) && read(number)[0] === OF_ROWS) yield number
  } finally {
    closeSync(file)
  }
}
