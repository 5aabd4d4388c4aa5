import { describeTimetable, type Scheduler, type ScheduleView } from '@velmora/core'
import { SCHEDULE_LIMITS } from '@velmora/core/types'
import { defaultRedactor } from '@velmora/ground'
import { bool, entityId, str, strArray } from '@velmora/ground/validate'
import type { ScheduleMethods } from '../../shared/bridge/index.ts'
import type { Handlers } from './registerIpc.ts'
import { parseScheduleInput, parseSchedulePatch } from './scheduleInput.ts'
import { taskView } from './views.ts'

const MAX_STEPS = 1_000
/** As long as a digest. */
const STEP_ID = 64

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
    allowScheduleSteps: (id, stepIds) =>
      scheduleView(scheduler.allowSteps(scheduleId(id), strArray(stepIds, 'The steps', MAX_STEPS, STEP_ID))),
    listScheduleRuns: id => defaultRedactor.redactValue(scheduler.runs(scheduleId(id))),
    describeTimetable: cron =>
      describeTimetable(str(cron, 'The timetable', { max: SCHEDULE_LIMITS.cron }), new Date()),
  }
}

/** Hides secrets in what became of its runs. What the user wrote stays, or the form would save it without them. */
function scheduleView({ lastRun, lastTask, steps, ...schedule }: ScheduleView): ScheduleView {
  const what = (text: string) => defaultRedactor.redact(text, 'decider')
  return {
    ...schedule,
    ...defaultRedactor.redactValue({ lastRun, lastTask }),
    steps: steps.map(step => ({ ...step, what: what(step.what) })),
  }
}

function scheduleId(value: unknown): string {
  return entityId(value, 'Schedule id')
}
