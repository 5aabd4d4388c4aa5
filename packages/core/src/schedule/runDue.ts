import { messageOf } from '@velmora/ground'
import type { TaskInput } from '../engine/inputs.ts'
import { hasEnded } from '../engine/states.ts'
import type { TaskEngine } from '../engine/TaskEngine.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import { TASK_STATES } from '../types/task.ts'
import type { CronSpec } from './cron/CronSpec.ts'
import { fireTimesBetween } from './cron/fireTimes.ts'
import { type Decision, decideDue } from './decideDue.ts'
import type { Schedule, ScheduleRun } from './records.ts'
import type { ScheduleRecords } from './ScheduleRecords.ts'
import { stateInWords } from './testRun.ts'
import { readTimetable } from './validateSchedule.ts'

/** A schedule's task in one of these keeps its next run from starting. */
const BUSY_STATES = TASK_STATES.filter(state => state !== 'draft' && !hasEnded(state))

interface Runner {
  readonly records: ScheduleRecords
  readonly store: SqliteStore
  readonly engine: Pick<TaskEngine, 'createTask' | 'isAutomationEnabled'>
  /** How late a run may be and still count as on time. */
  readonly graceMs: number
}

/** Decides what fell due of one schedule until now, and starts it. To be called inside a commit. */
export function runDue(runner: Runner, schedule: Schedule, now: number): void {
  const { records, graceMs } = runner
  const checked = { ...schedule, checkedThrough: new Date(now).toISOString() }
  const from = schedule.checkedThrough === null ? now : Date.parse(schedule.checkedThrough)
  if (now < from) {
    // The clock was set back.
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
  const due = fireTimesBetween(timetable, from, now)
  if (due.count === 0) return
  records.save(checked)
  for (const decision of decideDue(due, schedule.missed, now, graceMs)) {
    if (decision.outcome === 'missed_skipped') records.record(schedule, { ...decision, taskId: null })
    else fire(runner, schedule, decision)
  }
}

/** What the engine is asked for in each run of a schedule. */
export function taskOf(schedule: Schedule, title: string): TaskInput {
  const { id, prompt, agentId, autonomy, successCriteria, budgetUsd } = schedule
  return {
    intent: prompt,
    title,
    agentId,
    autonomy,
    ...(successCriteria.length > 0 && { successCriteria }),
    ...(budgetUsd !== null && { budget: { maxCostUsd: budgetUsd } }),
    origin: { kind: 'schedule', scheduleId: id },
    start: true,
  }
}

function fire(runner: Runner, schedule: Schedule, decision: Decision): void {
  const { records, engine } = runner
  const obstacle = obstacleTo(runner, schedule)
  if (obstacle) {
    records.record(schedule, { ...decision, ...obstacle, taskId: null })
    return
  }
  let taskId: string
  try {
    taskId = engine.createTask(taskOf(schedule, schedule.name)).id
  } catch (error) {
    const detail = `Could not start: ${messageOf(error)}`
    records.record(schedule, { ...decision, outcome: 'failed', taskId: null, detail })
    return
  }
  records.record(schedule, { ...decision, taskId })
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
  const previous = store
    .listTasks({ states: BUSY_STATES, parentId: null })
    .find(({ origin }) => origin.kind === 'schedule' && origin.scheduleId === schedule.id)
  if (!previous) return undefined
  const detail = `Not started: the previous run ("${previous.title}") is still ${stateInWords(previous.state)}.`
  return { outcome: 'skipped_overlap', detail }
}
