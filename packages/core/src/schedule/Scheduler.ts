import { Listeners, messageOf, newId } from '@velmora/ground'
import { type Clock, systemClock } from '@velmora/ground/clock'
import { hasEnded } from '../engine/states.ts'
import type { TaskEngine } from '../engine/TaskEngine.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import { TASK_STATES, type Task } from '../types/task.ts'
import type { CronSpec } from './cron/CronSpec.ts'
import { describeTimetable } from './cron/describeTimetable.ts'
import { fireTimesBetween } from './cron/fireTimes.ts'
import { type Decision, decideDue } from './decideDue.ts'
import type {
  Schedule,
  ScheduleInput,
  SchedulePatch,
  ScheduleRun,
  SchedulerEvent,
  ScheduleView,
} from './records.ts'
import { ScheduleError } from './ScheduleError.ts'
import { passTime, stateInWords, testState } from './testRun.ts'
import { mustComeAgain, readTimetable, validateSchedule } from './validateSchedule.ts'

const DEFAULT_OPTIONS = {
  tickMs: 30_000,
  /** How late a run may be and still count as on time. */
  graceMs: 120_000,
}

/** A schedule's task in one of these keeps its next run from starting. */
const BUSY_STATES = TASK_STATES.filter(state => state !== 'draft' && !hasEnded(state))

interface SchedulerDeps {
  readonly store: SqliteStore
  readonly engine: Pick<TaskEngine, 'atomic' | 'createTask' | 'isAutomationEnabled'>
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
  readonly #listeners = new Listeners<[SchedulerEvent]>()
  /** Stored in the commit that is under way, and told to nobody yet. */
  #unheard: SchedulerEvent[] = []
  #timer: NodeJS.Timeout | undefined
  #isTicking = false

  constructor({ store, engine, clock = systemClock, options, log = () => {} }: SchedulerDeps) {
    this.#store = store
    this.#engine = engine
    this.#clock = clock
    this.#options = { ...DEFAULT_OPTIONS, ...options }
    this.#log = log
  }

  start(): void {
    if (this.#timer) return
    this.#timer = setInterval(() => this.tick(), this.#options.tickMs).unref()
    this.tick()
  }

  stop(): void {
    clearInterval(this.#timer)
    this.#timer = undefined
  }

  /** To be called when the computer is back, for what fell due meanwhile. */
  wake(): void {
    this.tick()
  }

  subscribe(listener: (event: SchedulerEvent) => void): () => void {
    return this.#listeners.add(listener)
  }

  /** Oldest first. */
  list(): ScheduleView[] {
    return this.#store.listSchedules<Schedule>().map(schedule => this.#view(schedule))
  }

  get(id: string): ScheduleView | undefined {
    const schedule = this.#store.getSchedule<Schedule>(id)
    return schedule ? this.#view(schedule) : undefined
  }

  /** Newest first. */
  runs(id: string, limit = 50): ScheduleRun[] {
    return this.#store.listScheduleRuns(id, limit)
  }

  /** The schedule is off until one supervised test run of it has passed. */
  create(input: ScheduleInput): ScheduleView {
    const now = this.#now()
    const schedule: Schedule = {
      id: newId('sched'),
      ...this.#validated(input),
      enabled: false,
      testTaskId: null,
      testPassedAt: null,
      checkedThrough: null,
      createdAt: now,
      updatedAt: now,
    }
    return this.#saved(schedule)
  }

  /** A change of what it does turns the schedule off until it passes a new test run. */
  update(id: string, patch: SchedulePatch): ScheduleView {
    const stored = this.#mustSchedule(id)
    const now = this.#now()
    const changed: Schedule = { ...stored, ...this.#validated({ ...stored, ...patch }), updatedAt: now }
    if (isOtherJob(stored, changed))
      return this.#saved({ ...changed, enabled: false, testTaskId: null, testPassedAt: null })
    // What the new timetable would have started earlier was not missed.
    const isRetimed = stored.enabled && stored.cron !== changed.cron
    return this.#saved(isRetimed ? { ...changed, checkedThrough: now } : changed)
  }

  /** Its runs are forgotten with it; tasks that it has started go on. */
  remove(id: string): void {
    this.#mustSchedule(id)
    this.#commit(() => {
      this.#store.deleteSchedule(id)
      this.#unheard.push({ type: 'schedule.deleted', scheduleId: id })
    })
  }

  /** Runs it once while the user watches. */
  testRun(id: string): { readonly schedule: ScheduleView; readonly task: Task } {
    const schedule = this.#mustSchedule(id)
    const test = this.#testTask(schedule)
    if (test && !hasEnded(test.state))
      throw new ScheduleError('A test run of this schedule is already in progress.')
    const task = this.#commit(() => {
      const task = this.#createTask(schedule, `${schedule.name} (test run)`)
      this.#save({ ...schedule, testTaskId: task.id, testPassedAt: null, updatedAt: this.#now() })
      const detail = 'Supervised test run started by you.'
      this.#record(schedule, { scheduledFor: null, outcome: 'test', taskId: task.id, detail })
      return task
    })
    return { schedule: this.#view(this.#mustSchedule(id)), task }
  }

  setEnabled(id: string, enabled: boolean): ScheduleView {
    const schedule = this.#withTestResult(this.#mustSchedule(id))
    if (schedule.enabled === enabled) return this.#view(schedule)
    const now = this.#now()
    if (!enabled) return this.#saved({ ...schedule, enabled, updatedAt: now })
    if (!schedule.testPassedAt)
      throw new ScheduleError(
        'Run a test first: a schedule can be turned on only after one supervised test run of its current version completes.',
      )
    if (!this.#isAgentOn(schedule))
      throw new ScheduleError('The agent for this schedule is missing or turned off.')
    mustComeAgain(readTimetable(schedule.cron), this.#clock.now())
    return this.#saved({ ...schedule, enabled, checkedThrough: now, updatedAt: now })
  }

  /** Decides about everything that fell due until now. */
  tick(): void {
    if (this.#isTicking) return
    this.#isTicking = true
    try {
      const now = this.#clock.now().getTime()
      for (const { id } of this.#store.listSchedules()) this.#decide(id, now)
    } catch (error) {
      this.#log(messageOf(error))
    } finally {
      this.#isTicking = false
    }
  }

  /** In one commit, so that a process which ends in the middle loses no run and starts none twice. */
  #decide(id: string, now: number): void {
    try {
      this.#commit(() => {
        const schedule = this.#store.getSchedule<Schedule>(id)
        if (schedule?.enabled) this.#decideNow(schedule, now)
      })
    } catch (error) {
      this.#log(`schedule ${id}: ${messageOf(error)}`)
    }
  }

  #decideNow(schedule: Schedule, now: number): void {
    const checked = { ...schedule, checkedThrough: new Date(now).toISOString() }
    const from = schedule.checkedThrough === null ? now : Date.parse(schedule.checkedThrough)
    // The clock was set back.
    if (now < from) return this.#save(checked)

    let timetable: CronSpec
    try {
      timetable = readTimetable(schedule.cron)
    } catch (error) {
      this.#save({ ...checked, enabled: false })
      const detail = `Turned off: ${messageOf(error)}`
      return this.#record(schedule, { scheduledFor: null, outcome: 'failed', taskId: null, detail })
    }
    const due = fireTimesBetween(timetable, from, now)
    if (due.count === 0) return
    this.#save(checked)
    for (const decision of decideDue(due, schedule.missed, now, this.#options.graceMs)) {
      if (decision.outcome === 'missed_skipped') this.#record(schedule, { ...decision, taskId: null })
      else this.#fire(schedule, decision)
    }
  }

  #fire(schedule: Schedule, decision: Decision): void {
    const obstacle = this.#obstacle(schedule)
    if (obstacle) return this.#record(schedule, { ...decision, ...obstacle, taskId: null })
    try {
      const { id } = this.#createTask(schedule, schedule.name)
      this.#record(schedule, { ...decision, taskId: id })
    } catch (error) {
      const detail = `Could not start: ${messageOf(error)}`
      this.#record(schedule, { ...decision, outcome: 'failed', taskId: null, detail })
    }
  }

  /** What keeps a run from starting now. */
  #obstacle(schedule: Schedule): Pick<ScheduleRun, 'outcome' | 'detail'> | undefined {
    if (!this.#engine.isAutomationEnabled())
      return { outcome: 'skipped_automation_off', detail: 'Not started: automation is turned off.' }
    if (!this.#isAgentOn(schedule))
      return {
        outcome: 'skipped_unavailable',
        detail: 'Not started: the agent for this schedule is missing or turned off.',
      }
    const previous = this.#store
      .listTasks({ states: BUSY_STATES, parentId: null })
      .find(({ origin }) => origin.kind === 'schedule' && origin.scheduleId === schedule.id)
    if (!previous) return undefined
    const detail = `Not started: the previous run ("${previous.title}") is still ${stateInWords(previous.state)}.`
    return { outcome: 'skipped_overlap', detail }
  }

  #createTask(schedule: Schedule, title: string): Task {
    const { id, prompt, agentId, autonomy, successCriteria, budgetUsd } = schedule
    return this.#engine.createTask({
      intent: prompt,
      title,
      agentId,
      autonomy,
      ...(successCriteria.length > 0 && { successCriteria }),
      ...(budgetUsd !== null && { budget: { maxCostUsd: budgetUsd } }),
      origin: { kind: 'schedule', scheduleId: id },
      start: true,
    })
  }

  #view(stored: Schedule): ScheduleView {
    const schedule = this.#withTestResult(stored)
    const timetable = describeTimetable(schedule.cron, this.#clock.now())
    return {
      ...schedule,
      description: timetable.ok ? timetable.description : schedule.cron,
      nextRunAt: schedule.enabled && timetable.ok ? timetable.next : null,
      test: testState(schedule, this.#testTask(schedule)),
      lastRun: this.runs(schedule.id, 1)[0] ?? null,
    }
  }

  /** A pass is noted the first time anyone looks after the test run has ended. */
  #withTestResult(schedule: Schedule): Schedule {
    const testPassedAt = passTime(schedule, this.#testTask(schedule), this.#clock.now())
    if (testPassedAt === schedule.testPassedAt) return schedule
    const tested = { ...schedule, testPassedAt }
    this.#commit(() => this.#save(tested))
    return tested
  }

  #testTask({ testTaskId }: Schedule): Task | null {
    return testTaskId === null ? null : this.#store.getTask(testTaskId)
  }

  #isAgentOn({ agentId }: Schedule): boolean {
    return this.#store.getAgent(agentId)?.enabled === true
  }

  #validated(input: ScheduleInput) {
    const hasAgent = (id: string) => this.#store.getAgent(id) !== null
    return validateSchedule(input, { now: this.#clock.now(), hasAgent })
  }

  #mustSchedule(id: string): Schedule {
    const schedule = this.#store.getSchedule<Schedule>(id)
    if (!schedule) throw new ScheduleError('That schedule no longer exists.')
    return schedule
  }

  #saved(schedule: Schedule): ScheduleView {
    this.#commit(() => this.#save(schedule))
    return this.#view(schedule)
  }

  #save(schedule: Schedule): void {
    this.#store.upsertSchedule(schedule)
    this.#unheard.push({ type: 'schedule.updated', schedule })
  }

  #record(
    { id, name }: Schedule,
    decided: Omit<ScheduleRun, 'id' | 'scheduleId' | 'decidedAt' | 'missedCount'> &
      Partial<Pick<ScheduleRun, 'missedCount'>>,
  ): void {
    const run = { id: newId('srun'), scheduleId: id, decidedAt: this.#now(), missedCount: 0, ...decided }
    this.#store.insertScheduleRun<ScheduleRun>(run)
    this.#log(`schedule ${id} (${name}): ${run.outcome}${run.taskId ? ` → ${run.taskId}` : ''}`)
    this.#unheard.push({ type: 'schedule.run', run })
  }

  /** Stores everything or nothing, and tells of it only then. */
  #commit<T>(work: () => T): T {
    try {
      const result = this.#engine.atomic(work)
      const events = this.#unheard
      this.#unheard = []
      for (const event of events) this.#listeners.notify(event)
      return result
    } catch (error) {
      this.#unheard = []
      throw error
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
    a.successCriteria.join('\n') !== b.successCriteria.join('\n')
  )
}
