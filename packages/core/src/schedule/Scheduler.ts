import { digestOf, isDiskFault, messageOf, newId, refreshTimeZone } from '@velmora/ground'
import { CLOCK_SETTLES_MS, type Clock, systemClock } from '@velmora/ground/clock'
import { hasEnded } from '../engine/states.ts'
import type { TaskEngine } from '../engine/TaskEngine.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { Task } from '../types/task.ts'
import { describeTimetable } from './cron/describeTimetable.ts'
import { openRuns } from './openRuns.ts'
import type {
  RunTask,
  Schedule,
  ScheduleInput,
  SchedulePatch,
  ScheduleRunView,
  SchedulerEvent,
  ScheduleView,
} from './records.ts'
import { runAutonomy, runDue, taskOf } from './runDue.ts'
import { runSteps } from './runSteps.ts'
import { ScheduleError } from './ScheduleError.ts'
import { ScheduleRecords } from './ScheduleRecords.ts'
import { passTime, testState } from './testRun.ts'
import { decidedUntil, nextRunAfter, undecidedTimes } from './undecidedTimes.ts'
import { mustComeAgain, readTimetable, validateSchedule } from './validateSchedule.ts'

const DEFAULT_OPTIONS = {
  tickMs: 30_000,
  /** How late a run may be and still count as on time. */
  graceMs: 120_000,
  /** How long missed runs wait after a start. */
  settleMs: CLOCK_SETTLES_MS,
}

interface SchedulerDeps {
  readonly store: SqliteStore
  readonly engine: Pick<
    TaskEngine,
    'atomic' | 'cancelIfPaused' | 'createTask' | 'goOnInRuns' | 'isAutomationEnabled' | 'pauseTask'
  >
  readonly clock?: Clock
  readonly options?: Partial<typeof DEFAULT_OPTIONS>
  readonly log?: (message: string) => void
}

/**
 * Starts work on timetables, and records every decision about it, also why something did not run. Nothing runs
 * unattended before a person has watched it once: a schedule is created off, and goes off again when its job changes.
 */
export class Scheduler {
  readonly #store: SqliteStore
  readonly #engine: SchedulerDeps['engine']
  readonly #clock: Clock
  readonly #options: typeof DEFAULT_OPTIONS
  readonly #log: (message: string) => void
  readonly #records: ScheduleRecords
  readonly #madeAt = performance.now()
  #timer: NodeJS.Timeout | undefined
  #settling: NodeJS.Timeout | undefined
  #isTicking = false
  /** Of schedules about which nothing could be saved when a run was due: since when. */
  readonly #stuck = new Map<string, number>()

  constructor({ store, engine, clock = systemClock, options, log = () => {} }: SchedulerDeps) {
    this.#store = store
    this.#engine = engine
    this.#clock = clock
    this.#options = { ...DEFAULT_OPTIONS, ...options }
    this.#log = log
    this.#records = new ScheduleRecords({ store, engine, clock, log })
  }

  start(): void {
    if (this.#timer) return
    const { tickMs, settleMs } = this.#options
    // Whoever let it wait for something else has waited for the clock, too.
    const waited = performance.now() - this.#madeAt
    this.#timer = setInterval(() => this.tick(), tickMs).unref()
    this.#settling = setTimeout(() => this.trustClock(), Math.max(0, settleMs - waited)).unref()
    this.tick()
  }

  stop(): void {
    clearInterval(this.#timer)
    clearTimeout(this.#settling)
    this.#timer = undefined
    this.#settling = undefined
  }

  /** Ends the wait of what was missed before the start. */
  trustClock(): void {
    if (!this.#settling) return
    clearTimeout(this.#settling)
    this.#settling = undefined
    const { graceMs, settleMs } = this.#options
    // What had to wait isn't late for that.
    this.#decide(graceMs + settleMs)
  }

  /** To be called when the computer is back, for what fell due meanwhile. Does nothing before the start. */
  wake(): void {
    if (this.#timer) this.tick()
  }

  subscribe(listener: (event: SchedulerEvent) => void): () => void {
    return this.#records.subscribe(listener)
  }

  /** Oldest first. */
  list(): ScheduleView[] {
    return this.#records.list().map(schedule => this.#view(schedule))
  }

  get(id: string): ScheduleView | undefined {
    const schedule = this.#records.get(id)
    return schedule ? this.#view(schedule) : undefined
  }

  /** Newest first. */
  runs(id: string, limit = 50): ScheduleRunView[] {
    const runs = this.#records.runs(id, limit)
    const tasks = this.#store.taskStates(runs.flatMap(({ taskId }) => taskId ?? []))
    return runs.map(run => ({ ...run, task: tasks.find(({ id }) => id === run.taskId) ?? null }))
  }

  /** The schedule is off until one supervised test run of it has passed. */
  create(input: ScheduleInput): ScheduleView {
    const now = this.#now()
    return this.#saved({
      id: newId('sched'),
      ...this.#validated(input),
      enabled: false,
      testTaskId: null,
      testPassedAt: null,
      checkedThrough: null,
      createdAt: now,
      updatedAt: now,
    })
  }

  /** A change of what it does turns the schedule off until it passes a new test run. */
  update(id: string, patch: SchedulePatch): ScheduleView {
    const stored = this.#records.must(id)
    const now = this.#now()
    const changed = { ...stored, ...this.#validated({ ...stored, ...patch }), updatedAt: now }
    if (isOtherJob(stored, changed))
      return this.#saved({ ...changed, enabled: false, testTaskId: null, testPassedAt: null, allowed: [] })
    // What the new timetable would have started earlier was not missed.
    const isRetimed = stored.enabled && stored.cron !== changed.cron
    return this.#saved(isRetimed ? { ...changed, checkedThrough: now, countsFrom: now } : changed)
  }

  /** Its runs are forgotten with it; tasks that it has started go on. */
  remove(id: string): void {
    this.#records.must(id)
    this.#records.commit(() => {
      this.#keepPaused({ id, testTaskId: null })
      this.#records.remove(id)
    })
  }

  /** Runs it once while the user watches. */
  testRun(id: string): { readonly schedule: ScheduleView; readonly task: Task } {
    const schedule = this.#records.must(id)
    const test = this.#testTask(schedule)
    if (test && !hasEnded(test.state))
      throw new ScheduleError('A test run of this schedule is already in progress.')
    const task = this.#records.commit(() => {
      const task = this.#engine.createTask(taskOf(this.#store, schedule, `${schedule.name} (test run)`))
      this.#records.save({ ...schedule, testTaskId: task.id, testPassedAt: null, updatedAt: this.#now() })
      const detail = 'Supervised test run started by you.'
      this.#records.record(schedule, { scheduledFor: null, outcome: 'test', taskId: task.id, detail })
      return task
    })
    return { schedule: this.#view(this.#records.must(id)), task }
  }

  setEnabled(id: string, enabled: boolean): ScheduleView {
    const schedule = this.#withTestResult(this.#records.must(id))
    if (schedule.enabled === enabled) return this.#view(schedule)
    const now = this.#now()
    if (!enabled) return this.#saved({ ...schedule, enabled, updatedAt: now })
    if (!schedule.testPassedAt)
      throw new ScheduleError(
        'Run a test first: a schedule can be turned on only after one supervised test run of its current version completes.',
      )
    if (!this.#store.getAgent(schedule.agentId)?.enabled)
      throw new ScheduleError('The agent for this schedule is missing or turned off.')
    mustComeAgain(readTimetable(schedule.cron), this.#clock.now())
    return this.#saved({ ...schedule, enabled, checkedThrough: now, countsFrom: now, updatedAt: now })
  }

  /** Lets every run do these of its steps without asking, and no others. */
  allowSteps(id: string, stepIds: readonly string[]): ScheduleView {
    const schedule = this.#withTestResult(this.#records.must(id))
    const steps = runSteps(this.#store, schedule, this.#clock.now())
    const allowed = steps.flatMap(step => (stepIds.includes(step.id) ? (step.permission ?? []) : []))
    const now = this.#now()
    const saved = { ...schedule, allowed, allowedAt: now, updatedAt: now }
    this.#saved(saved)
    this.#engine.goOnInRuns(id)
    return this.#view(saved)
  }

  /** Whether a run fell due about which nothing is decided yet. */
  isDue(id: string): boolean {
    const schedule = this.#records.get(id)
    const now = this.#clock.now().getTime()
    const decided = schedule?.enabled ? decidedUntil(schedule, now) : undefined
    if (!schedule || decided === undefined) return false
    try {
      return undecidedTimes(this.#store, id, readTimetable(schedule.cron), [decided, now]).count > 0
    } catch {
      return false
    }
  }

  /** Decides about everything that fell due until now. */
  tick(): void {
    this.#decide(this.#options.graceMs)
  }

  #decide(graceMs: number): void {
    if (this.#isTicking) return
    this.#isTicking = true
    try {
      refreshTimeZone()
      const now = this.#clock.now().getTime()
      for (const { id, enabled } of this.#records.list()) if (enabled) this.#runDue(id, now, graceMs)
    } catch (error) {
      this.#log(messageOf(error))
    } finally {
      this.#isTicking = false
    }
  }

  /** In one commit, so that a process which ends in the middle loses no run and starts none twice. */
  #runDue(id: string, now: number, graceMs: number): void {
    const isClockNew = this.#settling !== undefined
    const runner = {
      records: this.#records,
      store: this.#store,
      engine: this.#engine,
      graceMs,
      isClockNew,
      stuckSince: this.#stuck.get(id),
    }
    try {
      this.#records.commit(() => {
        // Whoever heard of the schedules before it may have changed it.
        const schedule = this.#records.get(id)
        if (schedule?.enabled) runDue(runner, schedule, now)
      })
      if (!this.isDue(id)) this.#stuck.delete(id)
    } catch (error) {
      this.#log(`schedule ${id}: ${messageOf(error)}`)
      if (!isDiskFault(error) || this.#stuck.has(id)) return
      this.#stuck.set(id, now)
      this.#records.tellStuck(id)
    }
  }

  #view(stored: Schedule): ScheduleView {
    const current = this.#withTestResult(stored)
    const { allowed: _, allowedAt: __, ...schedule } = current
    const now = this.#clock.now()
    const timetable = describeTimetable(schedule.cron, now)
    const lastRun = this.runs(schedule.id, 1)[0] ?? null
    return {
      ...schedule,
      steps: runSteps(this.#store, current, now).map(({ permission: _, ...step }) => step),
      description: timetable.ok ? timetable.description : schedule.cron,
      nextRunAt: schedule.enabled && timetable.ok ? this.#nextRun(schedule, now) : null,
      isStuck: schedule.enabled && this.#stuck.has(schedule.id),
      test: testState(schedule, this.#testTask(schedule)),
      lastRun,
      runAutonomy: runAutonomy(this.#store, schedule),
      lastTask: this.#lastTask(schedule, lastRun),
    }
  }

  #nextRun({ id, cron }: Schedule, now: Date): string | null {
    const next = nextRunAfter(this.#store, id, readTimetable(cron), now.getTime())
    return next === undefined ? null : new Date(next).toISOString()
  }

  #lastTask(schedule: Schedule, lastRun: ScheduleRunView | null): RunTask | null {
    const open = openRuns(this.#store, schedule).find(({ id }) => id !== schedule.testTaskId)
    if (open) return this.#store.taskStates([open.id])[0] ?? null
    return lastRun && lastRun.outcome !== 'test' ? lastRun.task : null
  }

  /** A pass is noted the first time anyone looks after the test run has ended. */
  #withTestResult(schedule: Schedule): Schedule {
    const testPassedAt = passTime(schedule, this.#testTask(schedule), this.#clock.now())
    if (testPassedAt === schedule.testPassedAt) return schedule
    const tested = { ...schedule, testPassedAt }
    this.#records.commit(() => this.#records.save(tested))
    return tested
  }

  #testTask({ testTaskId }: Schedule): Task | null {
    return testTaskId === null ? null : this.#store.getTask(testTaskId)
  }

  #validated(input: ScheduleInput) {
    const hasAgent = (id: string) => this.#store.getAgent(id) !== null
    return validateSchedule(input, { now: this.#clock.now(), hasAgent })
  }

  #saved(schedule: Schedule): ScheduleView {
    this.#records.commit(() => {
      if (!schedule.enabled) this.#keepPaused(schedule)
      this.#records.save(schedule)
    })
    return this.#view(schedule)
  }

  /** No run goes on by itself once its schedule is off. */
  #keepPaused(schedule: Pick<Schedule, 'id' | 'testTaskId'>): void {
    for (const { id, passingReason } of openRuns(this.#store, schedule)) {
      if (passingReason && id !== schedule.testTaskId) this.#engine.pauseTask(id, { kind: 'schedule_off' })
    }
  }

  #now(): string {
    return this.#clock.now().toISOString()
  }
}

function isOtherJob(a: Schedule, b: Schedule): boolean {
  return (
    a.prompt !== b.prompt ||
    a.agentId !== b.agentId ||
    a.autonomy !== b.autonomy ||
    a.budgetUsd !== b.budgetUsd ||
    digestOf(a.successCriteria) !== digestOf(b.successCriteria)
  )
}
