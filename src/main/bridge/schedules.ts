import { describeTimetable, type Scheduler } from '@velmora/core'
import { bool, entityId, str } from '@velmora/ground/validate'
import type { ScheduleMethods } from '../../shared/bridge/index.ts'
import type { Handlers } from './registerIpc.ts'
import { parseScheduleInput, parseSchedulePatch } from './scheduleInput.ts'
import { taskView } from './views.ts'

export function scheduleMethods(scheduler: Scheduler): Handlers<ScheduleMethods> {
  return {
    listSchedules: () => scheduler.list(),
    createSchedule: input => scheduler.create(parseScheduleInput(input)),
    updateSchedule: (id, patch) => scheduler.update(scheduleId(id), parseSchedulePatch(patch)),
    deleteSchedule: id => scheduler.remove(scheduleId(id)),
    testSchedule: id => {
      const { schedule, task } = scheduler.testRun(scheduleId(id))
      return { schedule, task: taskView(task) }
    },
    setScheduleEnabled: (id, enabled) => scheduler.setEnabled(scheduleId(id), bool(enabled, 'Enabled')),
    listScheduleRuns: id => scheduler.runs(scheduleId(id)),
    describeTimetable: cron => describeTimetable(str(cron, 'The timetable', { max: 200 }), new Date()),
  }
}

function scheduleId(value: unknown): string {
  return entityId(value, 'Schedule id')
}
