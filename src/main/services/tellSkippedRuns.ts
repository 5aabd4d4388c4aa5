import type { RunOutcome, ScheduleRun, Scheduler } from '@velmora/core'
import type { Off } from '@velmora/platform'

type Schedules = Pick<Scheduler, 'get' | 'runs' | 'subscribe'>

const SKIPPED: readonly RunOutcome[] = [
  'missed_skipped',
  'skipped_overlap',
  'skipped_automation_off',
  'skipped_unavailable',
  'failed',
]

/** Tells of scheduled runs that did not start: all of one moment at once, and a schedule's same trouble only once. */
export function tellSkippedRuns(scheduler: Schedules, tell: (title: string, body: string) => void): Off {
  const ofThisMoment: ScheduleRun[] = []
  const tellAll = () => {
    const news = ofThisMoment.splice(0).filter(run => isNews(scheduler, run))
    const names = news.map(({ scheduleId }) => scheduler.get(scheduleId)?.name ?? '')
    if (news.length > 1) tell(`${news.length} scheduled runs did not start`, names.join(', '))
    else if (news[0]) tell('A scheduled run did not start', `${names[0]} — ${withoutTimes(news[0].detail)}`)
  }
  return scheduler.subscribe(event => {
    if (event.type === 'schedule.stuck')
      tell('A scheduled run can’t start', `${scheduler.get(event.scheduleId)?.name ?? ''} — ${STUCK}`)
    if (event.type !== 'schedule.run' || !SKIPPED.includes(event.run.outcome)) return
    if (ofThisMoment.push(event.run) === 1) setImmediate(tellAll)
  })
}

const STUCK = 'The disk is full, or out of reach. Free some space.'

/** Whether nothing has started since, and the run before it did not have the same fate. */
function isNews(scheduler: Schedules, run: ScheduleRun): boolean {
  const [last, before] = scheduler.runs(run.scheduleId, 2)
  return last?.id === run.id && before?.outcome !== run.outcome
}

/** They are written for programs. */
function withoutTimes(detail: string): string {
  return detail.replace(/ \(from [^)]*\)/, '')
}
