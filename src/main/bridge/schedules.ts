import { describeTimetable, type Scheduler, type ScheduleView } from '@velmora/core'
import { SCHEDULE_LIMITS } from '@velmora/core/types'
import { defaultRedactor } from '@velmora/ground'
import { bool, entityId, str } from '@velmora/ground/validate'
import type { ScheduleMethods } from '../../shared/bridge/index.ts'
import type { Handlers } from './registerIpc.ts'
import { parseScheduleInput, parseSchedulePatch } from './scheduleInput.ts'
import { taskView } from './views.ts'

export function scheduleMethods(scheduler: Scheduler): Handlers<ScheduleMethods> {
  return {
    listSchedules: () => scheduler.list().map(scheduleView),
    createSchedule: input => scheduleView(scheduler.create(parseScheduleInput(input))),
    updateSchedule: (id, patch) => scheduleView(scheduler.update(scheduleId(id), parseSchedulePatch(patch))),
    deleteSchedule: id => scheduler.remove(scheduleId(id)),
    testSchedule: id => {
      const { schedule, task } = scheduler.testRun(scheduleId(id))
      return { schedule: scheduleView(schedule), task: taskView(task) }
    },
    setScheduleEnabled: (id, enabled) =>
      scheduleView(scheduler.setEnabled(scheduleId(id), bool(enabled, 'Enabled'))),
    listScheduleRuns: id => defaultRedactor.redactValue(scheduler.runs(scheduleId(id))),
    describeTimetable: cron =>
      describeTimetable(str(cron, 'The timetable', { max: SCHEDULE_LIMITS.cron }), new Date()),
  }
}

/** Hides secrets in what became of its runs. What the user wrote stays, or the form would save it without them. */
function scheduleView({ lastRun, lastTask, ...schedule }: ScheduleView): ScheduleView {
  return { ...schedule, ...defaultRedactor.redactValue({ lastRun, lastTask }) }
}

function scheduleId(value: unknown): string {
  return entityId(value, 'Schedule id')
}
