import type { SqlValue } from './driver.ts'

/** One condition of a query with the values of its question marks. */
interface Condition {
  readonly sql: string
  readonly values: readonly SqlValue[]
}

export function condition(sql: string, ...values: SqlValue[]): Condition {
  return { sql, values }
}

/** No condition when the list is absent or empty. */
export function oneOf(column: string, values: readonly string[] = []): Condition | undefined {
  return values.length ? condition(`${column} IN (${values.map(() => '?')})`, ...values) : undefined
}

/** No condition when the value is absent or empty. */
export function equals(column: string, value: string | undefined): Condition | undefined {
  return value ? condition(`${column} = ?`, value) : undefined
}

/** A WHERE clause of the conditions that there are, or nothing. */
export function where(...conditions: readonly (Condition | undefined)[]): Condition {
  const present = conditions.filter(each => each !== undefined)
  const sql = present.map(each => each.sql).join(' AND ')
  return condition(sql && `WHERE ${sql}`, ...present.flatMap(each => each.values))
}
