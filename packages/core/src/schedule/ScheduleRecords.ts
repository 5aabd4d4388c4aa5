import { Listeners, newId } from '@velmora/ground'
import type { Clock } from '@velmora/ground/clock'
import type { TaskEngine } from '../engine/TaskEngine.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { Schedule, ScheduleRun, SchedulerEvent } from './records.ts'
import { ScheduleError } from './ScheduleError.ts'
import { wallClock } from './wallClock.ts'

interface RecordsDeps {
  readonly store: SqliteStore
  readonly engine: Pick<TaskEngine, 'atomic'>
  readonly clock: Clock
  readonly log: (message: string) => void
}

type Decided = Pick<ScheduleRun, 'scheduledFor' | 'outcome' | 'taskId' | 'detail'> &
  Partial<Pick<ScheduleRun, 'missedCount'>>

/** The stored schedules with their runs. Everything is written inside `commit`, and told of once it is stored. */
export class ScheduleRecords {
  readonly #deps: RecordsDeps
  readonly #listeners = new Listeners<[SchedulerEvent]>()
  #unheard: SchedulerEvent[] = []

  constructor(deps: RecordsDeps) {
    this.#deps = deps
  }

  subscribe(listener: (event: SchedulerEvent) => void): () => void {
    return this.#listeners.add(listener)
  }

  /** Oldest first. */
  list(): Schedule[] {
    return this.#deps.store.listSchedules()
  }

  get(id: string): Schedule | null {
    return this.#deps.store.getSchedule(id)
  }

  must(id: string): Schedule {
    const schedule = this.get(id)
    if (!schedule) throw new ScheduleError('That schedule no longer exists.')
    return schedule
  }

  /** Newest first. */
  runs(id: string, limit: number): ScheduleRun[] {
    return this.#deps.store.listScheduleRuns(id, limit)
  }

  /** Stores all that `work` writes, tasks that it creates included, or nothing. */
  commit<T>(work: () => T): T {
    try {
      const result = this.#deps.engine.atomic(work)
      const events = this.#unheard
      this.#unheard = []
      for (const event of events) this.#listeners.notify(event)
      return result
    } catch (error) {
      this.#unheard = []
      throw error
    }
  }

  save(schedule: Schedule): void {
    this.#deps.store.upsertSchedule(schedule)
    this.#unheard.push({ type: 'schedule.updated', schedule })
  }

  remove(id: string): void {
    this.#deps.store.deleteSchedule(id)
    this.#unheard.push({ type: 'schedule.deleted', scheduleId: id })
  }

  /** Tells of a run that has started already how it ended. */
  interrupt({ id, name }: Schedule, taskId: string): void {
    const detail = 'Paused, and ended when the next run was due.'
    this.#deps.store.updateScheduleRun(id, taskId, { outcome: 'interrupted', detail })
    this.#deps.log(`schedule ${id} (${name}): interrupted → ${taskId}`)
  }

  /** A run is due, and nothing can be saved about it. */
  tellStuck(scheduleId: string): void {
    this.#listeners.notify({ type: 'schedule.stuck', scheduleId })
  }

  record({ id, name }: Schedule, decided: Decided): void {
    const decidedAt = this.#deps.clock.now().toISOString()
    const { scheduledFor } = decided
    const run: ScheduleRun = {
      id: newId('srun'),
      scheduleId: id,
      decidedAt,
      missedCount: 0,
      ...(scheduledFor && { localTime: wallClock(Date.parse(scheduledFor)) }),
      ...decided,
    }
    this.#deps.store.insertScheduleRun(run)
    this.#unheard.push({ type: 'schedule.run', run })
    this.#deps.log(`schedule ${id} (${name}): ${run.outcome}${run.taskId ? ` → ${run.taskId}` : ''}`)
  }
}
