export type SqlValue = null | number | string

export type Row = Readonly<Record<string, SqlValue>>

/** A prepared statement. Parameters are bound to the question marks in order. */
export interface StoreStatement {
  run(...parameters: SqlValue[]): { readonly changes: number }
  get(...parameters: SqlValue[]): Row | undefined
  all(...parameters: SqlValue[]): Row[]
}

/** What the store needs from SQLite. Every operation answers at once. */
export interface StoreDriver {
  /** Runs one or more statements. */
  exec(sql: string): void
  prepare(sql: string): StoreStatement
  close(): void
}

/** Opens the database file, creating it when it is missing. */
export async function openNodeSqlite(filename: string): Promise<StoreDriver> {
  const { default: Sqlite } = await import('better-sqlite3')
  const connection = new Sqlite(filename)
  return {
    exec: sql => void connection.exec(sql),
    prepare: sql => connection.prepare<SqlValue[], Row>(sql),
    close: () => void connection.close(),
  }
}
