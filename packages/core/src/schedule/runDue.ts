import { messageOf } from '@velmora/ground'
import type { TaskInput } from '../engine/inputs.ts'
import type { TaskEngine } from '../engine/TaskEngine.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { CronSpec } from './cron/CronSpec.ts'
import { type Decision, decideDue } from './decideDue.ts'
import { openRuns } from './openRuns.ts'
import type { Schedule, ScheduleRun } from './records.ts'
import type { ScheduleRecords } from './ScheduleRecords.ts'
import { stateInWords } from './testRun.ts'
import { decidedUntil, undecidedTimes } from './undecidedTimes.ts'
import { readTimetable } from './validateSchedule.ts'

interface Runner {
  readonly records: ScheduleRecords
  readonly store: SqliteStore
  readonly engine: Pick<TaskEngine, 'cancelIfPaused' | 'createTask' | 'isAutomationEnabled'>
  /** How late a run may be and still count as on time. */
  readonly graceMs: number
  /** Whether the clock may still be wrong: what was missed is decided later. */
  readonly isClockNew: boolean
  /** Since when nothing could be saved, if something fell due then. */
  readonly stuckSince: number | undefined
}

/** Decides what fell due of one schedule until now, and starts it. To be called inside a commit. */
export function runDue(runner: Runner, schedule: Schedule, now: number): void {
  const { records, store, graceMs, isClockNew, stuckSince } = runner
  const checked = { ...schedule, checkedThrough: new Date(now).toISOString() }
  const decided = decidedUntil(schedule, now)
  if (decided === undefined) {
    records.save(checked)
    return
  }
  let timetable: CronSpec
  try {
    timetable = readTimetable(schedule.cron)
  } catch (error) {
    records.save({ ...checked, enabled: false })
    const detail = `Turned off: ${messageOf(error)}`
    records.record(schedule, { scheduledFor: null, outcome: 'failed', taskId: null, detail })
    return
  }
  const due = undecidedTimes(store, schedule.id, timetable, [decided, now])
  if (due.count === 0) {
    // The clock is right again: it may be set back once more, and by less.
    if (due.after > decided) records.save({ ...schedule, checkedThrough: new Date(due.after).toISOString() })
    return
  }
  const decisions = decideDue(due, schedule.missed, now, { graceMs, stuckSince })
  const isMissed = decisions.some(({ outcome, missedCount }) => outcome !== 'started' || missedCount > 0)
  if (isMissed && isClockNew) return
  records.save(checked)
  endPaused(runner, schedule)
  for (const decision of decisions) {
    if (decision.outcome === 'missed_skipped') records.record(schedule, { ...decision, taskId: null })
    else fire(runner, schedule, decision)
  }
}

/** What the engine is asked for in each run of a schedule. */
export function taskOf(store: SqliteStore, schedule: Schedule, title: string): TaskInput {
  const { id, prompt, agentId, successCriteria, budgetUsd } = schedule
  return {
    intent: prompt,
    title,
    agentId,
    autonomy: runAutonomy(store, schedule),
    ...(successCriteria.length > 0 && { successCriteria }),
    ...(budgetUsd !== null && { budget: { maxCostUsd: budgetUsd } }),
    origin: { kind: 'schedule', scheduleId: id },
    start: true,
  }
}

/** A specialist that only looks and drafts does no more than that on a timetable. */
export function runAutonomy(store: SqliteStore, { agentId, autonomy }: Schedule): Schedule['autonomy'] {
  const agent = store.getAgent(agentId)
  return agent?.autonomy === 'suggest' && !agent.builtIn ? 'suggest' : autonomy
}

function fire(runner: Runner, schedule: Schedule, decision: Decision): void {
  const { records, store, engine } = runner
  const obstacle = obstacleTo(runner, schedule)
  if (obstacle) {
    records.record(schedule, { ...decision, ...obstacle, taskId: null })
    return
  }
  let taskId: string
  try {
    taskId = engine.createTask(taskOf(store, schedule, schedule.name)).id
  } catch (error) {
    const detail = `Could not start: ${messageOf(error)}`
    records.record(schedule, { ...decision, outcome: 'failed', taskId: null, detail })
    return
  }
  records.record(schedule, { ...decision, taskId })
}

/** A run that is paused may go on until the next one is due, and never keeps it from starting. */
function endPaused({ records, store, engine }: Runner, schedule: Schedule): void {
  for (const { id } of openRuns(store, schedule)) {
    const reason = 'Interrupted: this run was still paused when the next one was due.'
    if (engine.cancelIfPaused(id, reason)) records.interrupt(schedule, id)
  }
}

/** What keeps a run from starting now. */
function obstacleTo(
  { engine, store }: Runner,
  schedule: Schedule,
): Pick<ScheduleRun, 'outcome' | 'detail'> | undefined {
  if (!engine.isAutomationEnabled())
    return { outcome: 'skipped_automation_off', detail: 'Not started: automation is turned off.' }
  if (!store.getAgent(schedule.agentId)?.enabled)
    return {
      outcome: 'skipped_unavailable',
      detail: 'Not started: the agent for this schedule is missing or turned off.',
    }
  const [previous] = openRuns(store, schedule)
  if (!previous) return undefined
  const detail = `Not started: the previous run ("${previous.title}") is still ${stateInWords(previous.state)}.`
  return { outcome: 'skipped_overlap', detail }
}
