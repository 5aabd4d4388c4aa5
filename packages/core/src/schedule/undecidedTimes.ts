import type { SqliteStore } from '../store/SqliteStore.ts'
import type { CronSpec } from './cron/CronSpec.ts'
import { type FireTimes, fireTimesBetween, nextFireAfter } from './cron/fireTimes.ts'
import type { Schedule } from './records.ts'
import { wallClock } from './wallClock.ts'

interface Undecided extends FireTimes {
  /** The latest time that is decided. */
  readonly after: number
}

const DAY_MS = 24 * 60 * 60_000

/**
 * Until when it is decided what falls due; nothing when that begins anew with now. A clock can lose its date, or run
 * years ahead for a while, so what was noted for a time that hasn't come says nothing.
 */
export function decidedUntil(
  { checkedThrough, countsFrom, createdAt }: Schedule,
  now: number,
): number | undefined {
  if (checkedThrough === null) return undefined
  const checked = Date.parse(checkedThrough)
  // Set back by hours, as for another zone: whatever these hours bring again was decided with the rest.
  if (checked > now && checked - now <= DAY_MS) return undefined
  const noted = [checked, Date.parse(countsFrom ?? createdAt)].filter(time => time <= now)
  return noted.length > 0 ? Math.max(...noted) : undefined
}

/** What fell due after that until now, but for times that a run stands for already. */
export function undecidedTimes(
  store: Pick<SqliteStore, 'lastScheduledTime' | 'listScheduleRuns'>,
  scheduleId: string,
  timetable: CronSpec,
  [decided, now]: readonly [number, number],
): Undecided {
  const next = nextFireAfter(timetable, decided)
  if (next === undefined || next > now) return { times: [], count: 0, after: decided }
  const last = store.lastScheduledTime(scheduleId, new Date(decided), new Date(now))
  const after = last?.getTime() ?? decided
  const { times, count } = fireTimesBetween(timetable, after, now)
  const hasRun = ranFor(store, scheduleId, timetable, now)
  const left = times.filter(time => !hasRun(time))
  return { times: left, count: count - times.length + left.length, after }
}

/** The next time that no run stands for yet. */
export function nextRunAfter(
  store: Pick<SqliteStore, 'listScheduleRuns'>,
  scheduleId: string,
  timetable: CronSpec,
  now: number,
): number | undefined {
  const hasRun = ranFor(store, scheduleId, timetable, now)
  let next = nextFireAfter(timetable, now)
  while (next !== undefined && hasRun(next)) next = nextFireAfter(timetable, next)
  return next
}

/** More than fall due at single times while somebody travels. */
const LATEST_RUNS = 100

/**
 * Whether a run stands for what the clock shows at a time. On the way west it shows the same twice: what ran at 8 in one
 * zone has run. What goes on all day goes on.
 */
function ranFor(
  store: Pick<SqliteStore, 'listScheduleRuns'>,
  scheduleId: string,
  { namesTimes }: CronSpec,
  now: number,
): (time: number) => boolean {
  if (!namesTimes) return () => false
  const runs = store.listScheduleRuns(scheduleId, LATEST_RUNS).flatMap(run => {
    const { taskId, scheduledFor, localTime, missedCount } = run
    const isNoted = taskId !== null && scheduledFor !== null && localTime !== undefined
    return isNoted && Date.parse(scheduledFor) <= now ? [{ localTime, isForEarlier: missedCount > 0 }] : []
  })
  return time => {
    const shown = wallClock(time)
    return runs.some(
      ({ localTime, isForEarlier }) => shown === localTime || (isForEarlier && shown < localTime),
    )
  }
}
