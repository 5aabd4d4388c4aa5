import { closeSync, existsSync, fsyncSync, openSync } from 'node:fs'
import { DatabaseSync } from 'node:sqlite'
import { noteDamage } from './rescueDatabase.ts'

export type SqlValue = null | number | string

/** Bytes are for texts that are encoded already: `CAST(? AS TEXT)`. */
export type SqlParameter = SqlValue | Uint8Array

export type Row = Readonly<Record<string, SqlValue>>

/** A prepared statement. Parameters are bound to the question marks in order. */
export interface StoreStatement {
  run(...parameters: SqlParameter[]): { readonly changes: number }
  get(...parameters: SqlParameter[]): Row | undefined
  all(...parameters: SqlParameter[]): Row[]
}

/** What the store needs from SQLite. Every operation answers at once. */
export interface StoreDriver {
  /** Runs one or more statements. */
  exec(sql: string): void
  prepare(sql: string): StoreStatement
  close(): void
  /** Returns when the disk holds everything that was committed. Without it, every commit does that by itself. */
  sync?(): void
  /** Called when a part of the file can't be read. */
  noteDamage?(): void
}

/** Opens the database file, creating it when it is missing. */
export async function openNodeSqlite(filename: string): Promise<StoreDriver> {
  const connection = new DatabaseSync(filename, { timeout: 5000 })
  return {
    exec: sql => connection.exec(sql),
    prepare: sql => connection.prepare(sql) as StoreStatement,
    close: () => connection.close(),
    sync: () => syncFile(`${filename}-wal`),
    noteDamage: () => noteDamage(filename),
  }
}

/** The log of the latest commits. Without one they are in the database already. */
function syncFile(path: string): void {
  if (!existsSync(path)) return
  const file = openSync(path, 'r+')
  try {
    fsyncSync(file)
  } finally {
    closeSync(file)
  }
}
