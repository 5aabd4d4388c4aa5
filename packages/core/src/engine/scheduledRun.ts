import { localDay, twoDigits } from '../observation/localDay.ts'
import { describeTimetable } from '../schedule/cron/describeTimetable.ts'
import { fence, truncate } from '../tools/resultText.ts'
import type { Task } from '../types/task.ts'
import type { EngineContext } from './EngineContext.ts'

const MAX_REPORT_CHARS = 4_000

/** What a run of a schedule is told besides its request: that it is one, and how those before it went. */
export function scheduledRun(engine: EngineContext, { id, origin }: Task): string | undefined {
  const schedule = origin.kind === 'schedule' ? engine.store.getSchedule(origin.scheduleId) : null
  if (!schedule) return undefined
  const timetable = describeTimetable(schedule.cron, engine.clock.now())
  const when = timetable.ok ? timetable.description : schedule.cron
  const run = `run of the schedule "${schedule.name}" (${when})`
  return [
    id === schedule.testTaskId ? `This is the test ${run}. ${WATCHED}` : `This is a ${run}. ${ALONE}`,
    ...earlierRuns(engine, schedule.id, id),
  ].join('\n')
}

const WATCHED =
  'The user watches it now, and may not be there for the runs to come. The timetable is set up already.'
const ALONE =
  'The user may not be there: a question or an approval would hold it up until they come, so decide yourself what you can, and say so in your summary. The timetable is set up already.'

/** How the latest run ended, and what the latest that was completed told the user. */
function earlierRuns({ store, redactor }: EngineContext, scheduleId: string, id: string): readonly string[] {
  const runs = store
    .listScheduleRuns(scheduleId)
    .flatMap(({ taskId, decidedAt }) =>
      taskId && taskId !== id ? [{ taskId, at: localTime(decidedAt) }] : [],
    )
  const states = store.taskStates(runs.map(({ taskId }) => taskId))
  const started = runs.flatMap(run => {
    const task = states.find(({ id }) => id === run.taskId)
    return task ? [{ ...run, ...task }] : []
  })
  const [last] = started
  if (!last) return ['It has not run before.']
  const completed = started.find(({ state }) => state === 'completed')
  const reason = last.stateReason ? ` (${redactor.redact(last.stateReason, 'model')})` : ''
  const lines = last === completed ? [] : [`The last run, on ${last.at}, ended ${last.state}${reason}.`]
  if (!completed) return lines
  const summary = store.getTask(completed.taskId)?.result?.summary ?? ''
  const report = truncate(redactor.redact(summary, 'model'), MAX_REPORT_CHARS)
  return [
    ...lines,
    `The last run that was completed, on ${completed.at}, told the user:`,
    fence('last run', report),
  ]
}

function localTime(iso: string): string {
  const time = new Date(iso)
  return `${localDay(time)} at ${twoDigits(time.getHours())}:${twoDigits(time.getMinutes())}`
}
