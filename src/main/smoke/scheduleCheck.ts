import { type RunOutcome, type Schedule, Scheduler, type TaskOrigin } from '@velmora/core'
import type { AppWindow } from '@velmora/platform'
import type { VelmoraBridge } from '../../shared/bridge/index.ts'
import type { DesktopApp } from '../app/DesktopApp.ts'
import { findService } from '../services/ServicePart.ts'
import type { Services } from '../services/Services.ts'
import { cleanUp, probePage, viewShows } from './pageProbe.ts'

export interface ScheduleRecord {
  readonly created: boolean
  readonly description: string | null
  readonly enableRefused: string | null
  readonly rendered: boolean
  readonly missedRunTask: {
    readonly id: string
    readonly origin: TaskOrigin['kind']
    readonly state: string
  } | null
  readonly outcome: RunOutcome | null
}

const MINUTE_MS = 60_000

/** Makes a schedule as a user would, and has it miss a run. */
export async function checkSchedules(
  desktop: Pick<DesktopApp, 'navigate'>,
  { engine, store, parts }: Services,
  window: AppWindow,
): Promise<ScheduleRecord> {
  const scheduler = findService(parts, Scheduler)
  if (!scheduler) throw new Error('There is no scheduler.')
  const { id, description, enableRefused } = await probePage(window, SCHEDULE_PROBE, null)
  try {
    const rendered = await viewShows(
      desktop,
      window,
      'schedules',
      `document.querySelector('[data-schedule="${id}"]') !== null`,
    )
    const stored = store.getSchedule(id)
    if (stored) missRun(stored)
    const [run] = scheduler.runs(id, 1)
    const missedRunTask = run?.taskId ? await probePage(window, taskProbe, run.taskId) : null
    if (missedRunTask) engine.cancelTask(missedRunTask.id)
    return {
      created: id !== '',
      description,
      enableRefused,
      rendered,
      missedRunTask,
      outcome: run?.outcome ?? null,
    }
  } finally {
    await cleanUp(() => scheduler.remove(id))
  }

  /** As if it had passed its test long ago and fallen due five minutes before now. */
  function missRun(schedule: Schedule): void {
    const now = Date.now()
    store.upsertSchedule({ ...schedule, testTaskId: null, testPassedAt: new Date(now).toISOString() })
    scheduler?.setEnabled(schedule.id, true)
    const enabled = store.getSchedule(schedule.id) ?? schedule
    const minute = new Date(now - 5 * MINUTE_MS).getMinutes()
    const countsFrom = new Date(now - 10 * MINUTE_MS).toISOString()
    store.upsertSchedule({
      ...enabled,
      cron: `${minute} * * * *`,
      checkedThrough: countsFrom,
      countsFrom,
    })
    scheduler?.trustClock()
    scheduler?.wake()
  }
}

export function scheduleProblem(record: ScheduleRecord): string | null {
  const { created, description, enableRefused, rendered, outcome, missedRunTask } = record
  if (!created || description !== 'Weekdays at 08:00')
    return 'A schedule could not be created through the app, or its timetable was described wrongly.'
  if (!enableRefused || !/test/i.test(enableRefused))
    return 'A schedule could be turned on without a passed test run.'
  if (!rendered) return 'The Schedules view did not show the schedule.'
  if (outcome !== 'missed_run' || missedRunTask?.origin !== 'schedule')
    return 'The scheduler did not start a run for a missed fire time when it woke up.'
  return null
}

const SCHEDULE_PROBE = async (velmora: VelmoraBridge) => {
  const { id, description } = await velmora.createSchedule({
    name: 'Smoke schedule',
    prompt: 'Smoke check: list what is in my Documents folder',
    cron: '0 8 * * 1-5',
    missed: 'run_once',
    autonomy: 'suggest',
    budgetUsd: 0.05,
  })
  const enableRefused = await velmora.setScheduleEnabled(id, true).then(
    () => null,
    (error: Error) => error.message,
  )
  return { id, description, enableRefused }
}

async function taskProbe(velmora: VelmoraBridge, taskId: string) {
  const detail = await velmora.getTaskDetail(taskId)
  return detail && { id: detail.task.id, origin: detail.task.origin.kind, state: detail.task.state }
}
