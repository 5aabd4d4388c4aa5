import { DamagedDatabase, isDamage } from './DamagedDatabase.ts'
import type { SqlParameter, StoreDriver, StoreStatement } from './driver.ts'
import { MIGRATIONS, SCHEMA_VERSION } from './migrations.ts'
import { RecentValues } from './RecentValues.ts'

/** Characters of JSON text whose parsed form is kept. */
const RECENT_SIZE = 48_000_000
/** In pages of 4 KiB: 100 MB. */
const LARGE = 25_000

/**
 * One connection: statements prepared once, nested transactions, and a memory of what was read or written lately,
 * so that the same text is not parsed again and again.
 */
export class Database {
  readonly #driver: StoreDriver
  readonly #statements = new Map<string, StoreStatement>()
  readonly #recent = new RecentValues<unknown>(RECENT_SIZE)
  #recentVersion: number | undefined
  #depth = 0
  /** The first write that failed in the open transaction. */
  #failure: unknown

  constructor(driver: StoreDriver) {
    this.#driver = driver
  }

  /** Sets the connection up and brings an older file up to date. */
  init(): void {
    // Of 2 MB, as Node.js has it, a long task's pages are read anew again and again.
    const cache = 'cache_size = -16000'
    for (const setting of ['journal_mode = WAL', 'synchronous = NORMAL', 'busy_timeout = 5000', cache])
      this.exec(`PRAGMA ${setting};`)
    this.exec(SCHEMA_VERSION)
    const opened = this.#schemaVersion()
    for (const { version, sql } of MIGRATIONS) {
      if (version <= opened) continue
      this.transaction(() => {
        // Another process may have applied it while this one waited for the write lock.
        if (version <= this.#schemaVersion()) return
        this.exec(sql)
        this.run('INSERT INTO schema_version (version) VALUES (?)', version)
      })
    }
  }

  /** Reads the rows' places in a table and its indexes, so that a damaged page shows before anything relies on it. */
  check(table: string): void {
    const indexes = this.all<{ name: string }>(
      'SELECT name FROM pragma_index_list(?) WHERE NOT partial',
      table,
    )
    for (const by of ['NOT INDEXED', ...indexes.map(({ name }) => `INDEXED BY "${name}"`)])
      this.get(`SELECT count(*) FROM ${table} ${by}`)
  }

  exec(sql: string): void {
    this.#whole(() => this.#driver.exec(sql))
  }

  /**
   * Gives the number of changed rows. A write that fails ends its level of the transaction, also for those who catch
   * it: on a full disk SQLite has undone everything that came before, and would store by itself what comes after.
   */
  run(sql: string, ...parameters: SqlParameter[]): number {
    if (this.#failure) throw this.#failure
    try {
      return this.#whole(() => this.#statement(sql).run(...parameters).changes)
    } catch (error) {
      if (this.#depth > 0) this.#failure = error
      throw error
    }
  }

  /** The columns that `sql` selects are known where it is written, so the row's type is given there. */
  get<R>(sql: string, ...parameters: SqlParameter[]): R | undefined {
    return this.#whole(() => this.#statement(sql).get(...parameters) as R | undefined)
  }

  all<R>(sql: string, ...parameters: SqlParameter[]): R[] {
    return this.#whole(() => this.#statement(sql).all(...parameters) as R[])
  }

  /** As `JSON.parse`, for what is stored as JSON. */
  parse(text: string | null): ReturnType<typeof JSON.parse> {
    // Only damage leaves nothing there.
    return this.#whole(() => JSON.parse(text ?? ''))
  }

  /**
   * Runs `work` in a transaction, or in a savepoint when one is open already, and commits when it returns; so
   * `work` must not wait for anything. When it throws, its own changes are undone and the error goes on.
   */
  transaction<T>(work: () => T): T {
    const level = this.#depth
    this.run(level === 0 ? 'BEGIN IMMEDIATE' : `SAVEPOINT sp${level}`)
    try {
      this.refresh()
      this.#depth = level + 1
      const result = work()
      this.run(level === 0 ? 'COMMIT' : `RELEASE sp${level}`)
      return result
    } catch (error) {
      this.#undo(level)
      throw error
    } finally {
      this.#depth = level
      if (level === 0) this.#failure = undefined
    }
  }

  /**
   * Runs `work`, whose last statement is its only change, while nobody else can write. It needs no savepoint, since
   * a statement that fails undoes itself.
   */
  exclusive<T>(work: () => T): T {
    return this.#depth > 0 ? work() : this.transaction(work)
  }

  /**
   * To be called once before `recall`: forgets everything when another process has written since. Inside a
   * transaction none can.
   */
  refresh(): void {
    if (this.#depth > 0) return
    const version = this.get<{ data_version: number }>('PRAGMA data_version')?.data_version
    if (version !== this.#recentVersion) this.#recent.clear()
    this.#recentVersion = version
  }

  /** What was remembered under this key; its type is that of all values of the kind. */
  recall<T>(kind: string, key: string): T | undefined {
    return this.#recent.get(kind, key) as T | undefined
  }

  remember(kind: string, key: string, value: unknown, size: number): void {
    this.#recent.set(kind, key, value, size)
  }

  forget(kind: string, key: string): void {
    this.#recent.delete(kind, key)
  }

  /** Deletes rows so that the file keeps nothing of them, and gives their number. */
  erase(sql: string, ...parameters: SqlParameter[]): number {
    this.exec('PRAGMA secure_delete = ON;')
    try {
      return this.run(sql, ...parameters)
    } finally {
      this.exec('PRAGMA secure_delete = OFF;')
    }
  }

  /**
   * Gives the space of deleted rows back. The rows may be numbered anew by that. A large file keeps the space for what
   * comes next: nothing could be stopped during the many seconds in which it is written anew.
   */
  compact(): void {
    const used = this.get<{ pages: number }>(
      'SELECT page_count - freelist_count AS pages FROM pragma_page_count, pragma_freelist_count',
    )
    if (used && used.pages < LARGE) this.exec('VACUUM;')
    this.exec('PRAGMA wal_checkpoint(TRUNCATE);')
    this.#recent.clear()
  }

  sync(): void {
    this.#driver.sync?.()
  }

  close(): void {
    this.#statements.clear()
    this.#recent.clear()
    this.#driver.close()
  }

  /** Says what to do where a part of the file can't be read. */
  #whole<T>(work: () => T): T {
    try {
      return work()
    } catch (error) {
      if (!isDamage(error)) throw error
      this.#driver.noteDamage?.()
      throw new DamagedDatabase(error)
    }
  }

  #statement(sql: string): StoreStatement {
    let statement = this.#statements.get(sql)
    if (!statement) {
      statement = this.#driver.prepare(sql)
      this.#statements.set(sql, statement)
    }
    return statement
  }

  /** SQLite may have rolled back by itself, so a failure here says nothing new and must not hide the first. */
  #undo(level: number): void {
    this.#recent.clear()
    try {
      if (level > 0) this.#statement(`ROLLBACK TO sp${level}`).run()
      this.#statement(level === 0 ? 'ROLLBACK' : `RELEASE sp${level}`).run()
      // The savepoint was still there, and so is all that came before it.
      this.#failure = undefined
    } catch {}
  }

  #schemaVersion(): number {
    return (
      this.get<{ version: number | null }>('SELECT MAX(version) AS version FROM schema_version')?.version ?? 0
    )
  }
}
