import type { ProfileFact, Suggestion } from '../discovery/records.ts'
import type { Schedule, ScheduleRun } from '../schedule/records.ts'
import type { MemoryEntry } from '../tools/builtin/memory/MemoryEntry.ts'
import type { ConnectionAccess } from '../types/connection.ts'
import type { Database } from './Database.ts'
import { openNodeSqlite, type StoreDriver } from './driver.ts'
import { EngineStore } from './EngineStore.ts'
import { RecordTable } from './RecordTable.ts'
import type { DeviceOrder, MemoryFilter, ObservationRow } from './records.ts'

/**
 * The only reader and writer of the database. Every operation answers at once, and records go in and come out
 * whole. What comes out is shared with later readers, so it is never changed in place.
 *
 * Of connections only `ConnectionAccess` is known here; the service that owns them names their full type.
 */
export class SqliteStore extends EngineStore {
  readonly #schedules = datedTable<Schedule>(this.db, 'schedules', 'Schedule')
  readonly #profileFacts = datedTable<ProfileFact>(this.db, 'profile_facts', 'Profile fact')
  readonly #suggestions = datedTable<Suggestion>(this.db, 'suggestions', 'Suggestion')
  readonly #connections = datedTable<ConnectionAccess>(this.db, 'connections', 'Connection')
  readonly #scheduleRuns = new RecordTable<ScheduleRun>(this.db, {
    name: 'schedule_runs',
    label: 'Schedule run',
    fixed: { schedule_id: run => run.scheduleId, decided_at: run => run.decidedAt },
  })
  readonly #memories = new RecordTable<MemoryEntry>(this.db, {
    name: 'memories',
    label: 'Memory',
    fixed: { created_at: memory => memory.createdAt },
    current: { agent_id: memory => memory.agentId },
  })

  /** Opens the file, creating it when it is missing, and applies every migration that it lacks. */
  static async open(filename: string): Promise<SqliteStore> {
    const driver = await openNodeSqlite(filename)
    try {
      return SqliteStore.fromDriver(driver)
    } catch (error) {
      driver.close()
      throw error
    }
  }

  static fromDriver(driver: StoreDriver): SqliteStore {
    const store = new SqliteStore(driver)
    store.init()
    return store
  }

  upsertSchedule(schedule: Schedule): void {
    this.#schedules.upsert(schedule)
  }

  getSchedule(id: string): Schedule | null {
    return this.#schedules.get(id)
  }

  listSchedules(): Schedule[] {
    return this.#schedules.list(OLDEST_FIRST)
  }

  /** Deletes its runs, too. */
  deleteSchedule(id: string): void {
    this.transaction(() => {
      this.db.run('DELETE FROM schedule_runs WHERE schedule_id = ?', id)
      this.#schedules.delete(id)
    })
  }

  insertScheduleRun(run: ScheduleRun): void {
    this.#scheduleRuns.insert(run)
  }

  /** Changes what is told of the run that started the task. */
  updateScheduleRun(
    scheduleId: string,
    taskId: string,
    patch: Pick<ScheduleRun, 'outcome' | 'detail'>,
  ): void {
    const started = "WHERE schedule_id = ? AND json_extract(data, '$.taskId') = ?"
    for (const { id } of this.#scheduleRuns.list(started, scheduleId, taskId))
      this.#scheduleRuns.update(id, patch)
  }

  /** Newest first. */
  listScheduleRuns(scheduleId: string, limit = 50): ScheduleRun[] {
    return this.#scheduleRuns.list(
      'WHERE schedule_id = ? ORDER BY decided_at DESC, rowid DESC LIMIT ?',
      scheduleId,
      limit,
    )
  }

  /** The latest time that a run stands for, after the one and until the other. */
  lastScheduledTime(scheduleId: string, after: Date, until: Date): Date | undefined {
    // No run is decided before its time.
    const row = this.db.get<{ readonly time: string | null }>(
      `SELECT max(json_extract(data, '$.scheduledFor')) AS time FROM schedule_runs
       WHERE schedule_id = ? AND decided_at > ? AND json_extract(data, '$.scheduledFor') <= ?`,
      scheduleId,
      after.toISOString(),
      until.toISOString(),
    )
    return row?.time ? new Date(row.time) : undefined
  }

  insertMemory(memory: MemoryEntry): void {
    this.#memories.insert(memory)
  }

  getMemory(id: string): MemoryEntry | null {
    return this.#memories.get(id)
  }

  updateMemory(id: string, patch: Partial<MemoryEntry>): MemoryEntry {
    return this.#memories.update(id, patch)
  }

  deleteMemory(id: string): void {
    this.#memories.delete(id)
  }

  /** Newest first. */
  listMemories({ agentId = null, limit = 500 }: MemoryFilter): MemoryEntry[] {
    return this.#memories.list(
      'WHERE agent_id IS ? ORDER BY created_at DESC, rowid DESC LIMIT ?',
      agentId,
      Math.max(1, Math.trunc(limit)),
    )
  }

  upsertProfileFact(fact: ProfileFact): void {
    this.#profileFacts.upsert(fact)
  }

  getProfileFact(id: string): ProfileFact | null {
    return this.#profileFacts.get(id)
  }

  listProfileFacts(): ProfileFact[] {
    return this.#profileFacts.list(OLDEST_FIRST)
  }

  deleteProfileFact(id: string): void {
    this.#profileFacts.delete(id)
  }

  upsertSuggestion(suggestion: Suggestion): void {
    this.#suggestions.upsert(suggestion)
  }

  getSuggestion(id: string): Suggestion | null {
    return this.#suggestions.get(id)
  }

  listSuggestions(): Suggestion[] {
    return this.#suggestions.list(OLDEST_FIRST)
  }

  upsertConnection<T extends ConnectionAccess>(connection: T): void {
    this.#connections.upsert(connection)
  }

  getConnection<T extends ConnectionAccess>(id: string): T | null {
    return this.#connections.get(id)
  }

  listConnections<T extends ConnectionAccess>(): T[] {
    return this.#connections.list(OLDEST_FIRST)
  }

  deleteConnection(id: string): void {
    this.#connections.delete(id)
  }

  deviceOrder(deviceId: string, nonce: string): Pick<DeviceOrder, 'signature' | 'answer'> | undefined {
    return this.db.get(
      'SELECT signature, answer FROM device_orders WHERE device_id = ? AND nonce = ?',
      deviceId,
      nonce,
    )
  }

  /** Of what the device ordered before `since`, only the newest are kept, as many as `older` says. */
  keepDeviceOrder(
    { deviceId, nonce, at, signature, answer }: DeviceOrder,
    { since, older }: { readonly since: string; readonly older: number },
  ): void {
    this.transaction(() => {
      this.db.run(
        'INSERT OR REPLACE INTO device_orders (device_id, nonce, at, signature, answer) VALUES (?, ?, ?, ?, ?)',
        deviceId,
        nonce,
        at,
        signature,
        answer,
      )
      this.db.run(
        `DELETE FROM device_orders WHERE device_id = ? AND at < ? AND seq NOT IN (
           SELECT seq FROM device_orders WHERE device_id = ? ORDER BY seq DESC LIMIT ?)`,
        deviceId,
        since,
        deviceId,
        older,
      )
    })
  }

  forgetDeviceOrders(deviceId: string): void {
    this.db.run('DELETE FROM device_orders WHERE device_id = ?', deviceId)
  }

  addObservation({ id, day, data }: ObservationRow): void {
    this.db.run('INSERT INTO observations (id, day, data) VALUES (?, ?, ?)', id, day, data)
  }

  /** By day, then by id. */
  listObservations(): ObservationRow[] {
    return this.db.all('SELECT id, day, data FROM observations ORDER BY day, id')
  }

  /** Those of one day as they came, a few at a time: each page is read when it is asked for. */
  *observationPages(day: string, size: number): Generator<ObservationRow[], void> {
    for (let last = 0; ; ) {
      const rows = this.db.all<ObservationRow & { readonly seq: number }>(
        'SELECT rowid AS seq, id, day, data FROM observations WHERE day = ? AND rowid > ? ORDER BY rowid LIMIT ?',
        day,
        last,
        size,
      )
      const next = rows.at(-1)?.seq
      if (next === undefined) return
      yield rows
      last = next
    }
  }

  /** How many there are of each day, the oldest first. */
  countObservations(): { readonly day: string; readonly count: number }[] {
    return this.db.all('SELECT day, count(*) AS count FROM observations GROUP BY day ORDER BY day')
  }

  /** Gives the number of deleted rows. */
  deleteObservationsBefore(day: string): number {
    return this.db.erase('DELETE FROM observations WHERE day < ?', day)
  }

  /** Compacts the file as well. Gives the number of deleted rows. */
  deleteAllObservations(): number {
    const deleted = this.db.erase('DELETE FROM observations')
    this.db.compact()
    return deleted
  }
}

const OLDEST_FIRST = 'ORDER BY created_at, id'

function datedTable<T extends { readonly id: string; readonly createdAt: string }>(
  db: Database,
  name: string,
  label: string,
): RecordTable<T> {
  return new RecordTable(db, { name, label, fixed: { created_at: record => record.createdAt } })
}
