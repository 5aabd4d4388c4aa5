import type { SqliteStore } from '../store/SqliteStore.ts'
import type { CronSpec } from './cron/CronSpec.ts'
import { type FireTimes, fireTimesBetween, nextFireAfter } from './cron/fireTimes.ts'
import type { Schedule } from './records.ts'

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
  store: Pick<SqliteStore, 'lastScheduledTime'>,
  scheduleId: string,
  timetable: CronSpec,
  [decided, now]: readonly [number, number],
): Undecided {
  const next = nextFireAfter(timetable, decided)
  if (next === undefined || next > now) return { times: [], count: 0, after: decided }
  const last = store.lastScheduledTime(scheduleId, new Date(decided), new Date(now))
  const after = last?.getTime() ?? decided
  return { ...fireTimesBetween(timetable, after, now), after }
}
