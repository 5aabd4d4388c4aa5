import type { DatabaseSync, SQLOutputValue } from 'node:sqlite'
import { isDiskFault } from '@velmora/ground'
import { isDamage } from './DamagedDatabase.ts'

type Row = readonly SQLOutputValue[]

const MOST_AT_ONCE = 256

/** All rows of a damaged table that can be read, each behind its rowid, with nothing where some can't. */
export function* readableRows(
  database: DatabaseSync,
  table: string,
  columns: readonly string[],
): Generator<Row | undefined, void> {
  const rows = `"${table}" NOT INDEXED WHERE rowid`
  const names = ['rowid AS place', ...columns.map(name => `"${name}"`)]
  const select = database.prepare(`SELECT ${names} FROM ${rows} > ? ORDER BY rowid LIMIT ?`)
  const find = database.prepare(`SELECT 1 FROM ${rows} = ?`)
  /** Up to the last one that stands where its rowid says: behind a damaged rowid, most would be passed over. */
  const read = (after: number, count: number): Row[] | undefined => {
    try {
      const read = select.all(after, count).map(row => Object.values(row))
      const last = read.findLastIndex(([place]) => Number(place) > after && find.get(Number(place)))
      return read.length > 0 && last < 0 ? undefined : read.slice(0, last + 1)
    } catch (error) {
      // A part of the disk may be unreadable, too.
      if (isDamage(error) || isDiskFault(error)) return undefined
      throw error
    }
  }
  let count = MOST_AT_ONCE
  for (let after: number | undefined = -1; after !== undefined; ) {
    const rows = read(after, count)
    if (rows) {
      if (rows.length === 0) return
      yield* rows
      after = Number(rows.at(-1)?.[0])
      count = Math.min(2 * count, MOST_AT_ONCE)
    } else if (count > 1) {
      count = Math.floor(count / 2)
    } else {
      yield undefined
      after = readableAfter(after, at => read(at, 1) !== undefined)
    }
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
