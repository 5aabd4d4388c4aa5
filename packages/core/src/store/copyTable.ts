import type { DatabaseSync, SQLInputValue } from 'node:sqlite'
import { parseJson } from '@velmora/ground'
import type { Losses } from './Losses.ts'
import { readableRows } from './readableRows.ts'

/** Copies the rows of a damaged table that are as they were written. Any other would be in the way of them all. */
export function copyTable(from: DatabaseSync, to: DatabaseSync, table: string, losses: Losses): void {
  const known = new Set(columnsOf(from, table))
  const columns = columnsOf(to, table).filter(name => known.has(name))
  if (columns.length === 0) {
    losses.add(table)
    return
  }
  const names = ['rowid', ...columns.map(name => `"${name}"`)]
  const insert = to.prepare(`INSERT OR IGNORE INTO "${table}" (${names}) VALUES (${names.map(() => '?')})`)
  const isWritten = (row: readonly SQLInputValue[]) =>
    isSound(table, columns, row.slice(1)) && insert.run(...row).changes > 0
  for (const row of readableRows(from, table, columns)) {
    if (!row) losses.add(table)
    else if (!isWritten(row) && !(table === 'tasks' && isWritten(row.map(withoutPrompt))))
      losses.add(table, String(row[columns.indexOf(columns.includes('task_id') ? 'task_id' : 'data') + 1]))
  }
}

/** What a task told its model at its beginning is most of its record, and made anew where it is still needed. */
function withoutPrompt(value: SQLInputValue): SQLInputValue {
  if (typeof value !== 'string') return value
  return value.replace(
    /"systemPrompt":.*?\],"model":(?=[^{}[\]]*"result":)/s,
    '"systemPrompt":null,"toolNames":[],"toolSpecs":[],"model":',
  )
}

function columnsOf(database: DatabaseSync, table: string): string[] {
  return database
    .prepare('SELECT name FROM pragma_table_info(?)')
    .all(table)
    .map(({ name }) => String(name))
}

/** Columns that hold JSON, in all tables but one, whose owner seals it. */
const JSON_COLUMNS = ['data', 'content', 'detail', 'value', 'answer']
const SEALED = 'observations'

function isSound(table: string, columns: readonly string[], values: readonly SQLInputValue[]): boolean {
  return columns.every((column, at) => {
    const value = values[at]
    if (table !== SEALED && JSON_COLUMNS.includes(column))
      return typeof value === 'string' && parseJson(value) !== undefined
    // No other text that is stored has such characters.
    return typeof value === 'string' ? !/[\p{Cc}\uFFFD]/u.test(value) : !(value instanceof Uint8Array)
  })
}
