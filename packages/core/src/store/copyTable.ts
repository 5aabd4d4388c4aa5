import type { DatabaseSync, SQLInputValue } from 'node:sqlite'
import { parseJson } from '@velmora/ground'
import type { Losses } from './Losses.ts'
import { readableRows } from './readableRows.ts'
import { strayRows } from './strayRows.ts'

type Row = readonly SQLInputValue[]

interface Databases {
  /** Where the damaged one lies. */
  readonly file: string
  readonly from: DatabaseSync
  readonly to: DatabaseSync
}

/** Nothing is ever deleted from these, and the rows of no two of them look alike. */
const GROWING = ['tasks', 'task_messages', 'tool_calls', 'approvals', 'events', 'usage_ledger']

/** Copies the rows of a damaged table that are as they were written. Any other would be in the way of them all. */
export function copyTable({ file, from, to }: Databases, table: string, losses: Losses): void {
  const known = new Set(columnsOf(from, table).map(({ name }) => name))
  const columns = columnsOf(to, table).filter(({ name }) => known.has(name))
  if (columns.length === 0) {
    losses.add(table)
    return
  }
  const names = columns.map(({ name }) => name)
  const places = ['rowid', ...names.map(name => `"${name}"`)]
  const insert = to.prepare(`INSERT OR IGNORE INTO "${table}" (${places}) VALUES (${places.map(() => '?')})`)
  const write = (row: Row) => isSound(table, columns, row.slice(1)) && insert.run(...row).changes > 0
  const isWritten = (row: Row) => write(row) || (table === 'tasks' && write(row.map(withoutPrompt)))

  // A row is told by its task, where it has one.
  const isStep = names.includes('task_id') && names.includes('seq')
  const key = isStep ? ['task_id', 'seq'] : names.slice(0, 1)
  const keyOf = (row: Row) => key.map(name => row[names.indexOf(name) + 1]).join()
  const spoilt = new Set<string>()
  let isWhole = true
  for (const row of readableRows(from, table, names)) {
    if (!row) isWhole = false
    else if (!isWritten(row)) {
      spoilt.add(keyOf(row))
      losses.add(table, String(row[names.indexOf(isStep ? 'task_id' : 'data') + 1]))
    }
  }
  if (isWhole) return
  if (GROWING.includes(table)) for (const row of strayRows(file, table, names)) isWritten(row)
  const missing = missingKeys({ from, to }, table, key)
  if (!missing) losses.add(table)
  for (const each of missing ?? [])
    if (!spoilt.has(each.join())) losses.add(table, isStep ? String(each[0]) : '')
}

/** The keys of rows that only the damaged table's index has. Nothing where that can't be read either. */
function missingKeys(
  { from, to }: Pick<Databases, 'from' | 'to'>,
  table: string,
  key: readonly string[],
): readonly Row[] | undefined {
  const names = key.map(name => `"${name}"`)
  const has = to.prepare(`SELECT 1 FROM "${table}" WHERE (${names}) = (${key.map(() => '?')})`)
  try {
    // In this order it reads the index alone.
    const all = from.prepare(`SELECT ${names} FROM "${table}" ORDER BY ${names}`).all()
    return all.map(row => Object.values(row)).filter(row => !has.get(...row))
  } catch {
    return undefined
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

interface Column {
  readonly name: string
  /** As SQL calls it. */
  readonly type: string
}

function columnsOf(database: DatabaseSync, table: string): Column[] {
  return database
    .prepare('SELECT name, type FROM pragma_table_info(?)')
    .all(table)
    .map(({ name, type }) => ({ name: String(name), type: String(type) }))
}

/** Columns that hold JSON, in all tables but one, whose owner seals it. */
const JSON_COLUMNS = ['data', 'content', 'detail', 'value', 'answer']
const SEALED = 'observations'

function isSound(table: string, columns: readonly Column[], values: Row): boolean {
  return columns.every(({ name, type }, at) => {
    const value = values[at]
    if (table !== SEALED && JSON_COLUMNS.includes(name))
      return typeof value === 'string' && parseJson(value) !== undefined
    if (value === null) return true
    // No other text that is stored has such characters.
    return type === 'TEXT'
      ? typeof value === 'string' && !/[\p{Cc}\uFFFD]/u.test(value)
      : typeof value === 'number'
  })
}
