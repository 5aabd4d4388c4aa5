import { localDay, localTime } from '../observation/localDay.ts'
import { describeTimetable } from '../schedule/cron/describeTimetable.ts'
import { permissionSentence } from '../schedule/permissionSentence.ts'
import type { Schedule } from '../schedule/records.ts'
import { fence, truncate } from '../tools/resultText.ts'
import type { Task, TaskState } from '../types/task.ts'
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
    ...permitted(engine, schedule),
    ...earlierRuns(engine, schedule.id, id),
  ].join('\n')
}

const WATCHED =
  'The user watches it now, and may not be there for the runs to come. The timetable is set up already. Afterwards the user can allow every run to do without asking what this one had to ask for, but only if it comes again exactly as it was. So if this work needs a script, save it as a file now, once, and start that file, in a way that will serve each run unchanged: a script given as text, or written anew in each run, holds up every one of them with a question. What the runs produce belongs into plain text files (such as .txt, .md or .csv), or is written by the script itself.'
const ALONE =
  'The user may not be there: a question or an approval would hold it up until they come, so decide yourself what you can, and say so in your summary. The timetable is set up already.'

/** A run that does the same in other words would have to ask. */
function permitted({ redactor }: EngineContext, { allowed = [] }: Schedule): readonly string[] {
  if (allowed.length === 0) return []
  const sentences = allowed.map(each => `- ${redactor.redact(permissionSentence(each), 'model')}`)
  return ['The user lets every run do this without asking, exactly as it stands here:', ...sentences]
}

/** How the latest run went, and the latest that was completed, with what they told the user. */
function earlierRuns(engine: EngineContext, scheduleId: string, id: string): readonly string[] {
  const { store } = engine
  const runs = store
    .listScheduleRuns(scheduleId)
    .flatMap(({ taskId, decidedAt }) => (taskId && taskId !== id ? [{ taskId, decidedAt }] : []))
  const states = new Map(
    store.taskStates(runs.map(({ taskId }) => taskId)).map(task => [task.id, task.state]),
  )
  const last = runs.find(({ taskId }) => states.has(taskId))
  const completed = runs.find(({ taskId }) => states.get(taskId) === 'completed')
  if (!last) return ['It has not run before.']
  return [
    ...reportOf(engine, 'The last run', last),
    ...(completed && completed !== last
      ? reportOf(engine, 'The last run that was completed', completed)
      : []),
  ]
}

function reportOf(
  { store, redactor }: EngineContext,
  which: string,
  { taskId, decidedAt }: { readonly taskId: string; readonly decidedAt: string },
): readonly string[] {
  const task = store.getTask(taskId)
  if (!task) return []
  const { state, stateReason, result, cause } = task
  const isDone = state === 'completed' && cause?.kind !== 'undone'
  const reason =
    !isDone && stateReason ? ` (${redactor.redact(stateReason, 'model').replace(/\.$/, '')})` : ''
  const time = new Date(decidedAt)
  const when = `on ${localDay(time)} at ${localTime(time)}`
  const how = `${which}, ${when}, ${HOW[state] ?? 'has not ended yet'}${reason}.`
  if (!result?.summary) return [how]
  const report = truncate(redactor.redact(result.summary, 'model'), MAX_REPORT_CHARS)
  return [`${how} It told the user:`, fence('earlier run', report)]
}

const HOW: Partial<Record<TaskState, string>> = {
  completed: 'was completed',
  failed: 'failed',
  cancelled: 'was cancelled',
}
