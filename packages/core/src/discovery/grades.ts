import type { CronSpec } from '../schedule/cron/CronSpec.ts'
import { nextFireAfter } from '../schedule/cron/fireTimes.ts'
import type { Suggestion } from './records.ts'

const DAY = 24 * 60 * 60_000

/** How often a timetable falls due, from 1 for hardly ever to 5 for every working day. */
export function frequencyOf(timetable: CronSpec): number {
  // Any four weeks would do; with always the same ones, a timetable always gets the same grade.
  const start = new Date(2027, 0, 4).getTime()
  const times = timesWithin(timetable, start, 28)
  if (times >= 20) return 5
  if (times >= 8) return 4
  if (times >= 4) return 3
  // Four weeks can lie between two runs of a monthly job.
  return timesWithin(timetable, start, 31) > 0 ? 2 : 1
}

/** Counts no further than what makes a difference. */
function timesWithin(timetable: CronSpec, start: number, days: number): number {
  let times = 0
  let time = nextFireAfter(timetable, start, 0.2)
  while (time !== undefined && time <= start + days * DAY && times < 20) {
    times++
    time = nextFireAfter(timetable, time, 0.2)
  }
  return times
}

/** What a suggestion saves and how often, against the effort to set it up and its risk. */
export function scoreOf({
  value,
  frequency,
  effort,
  risk,
}: Pick<Suggestion, 'value' | 'frequency' | 'effort' | 'risk'>): number {
  return Math.round(((value * frequency) / (effort * risk)) * 100) / 100
}

/** A grade that the model gave, within 1 to 5. */
export function clamp(grade: number | undefined, fallback: number): number {
  return grade === undefined || !Number.isFinite(grade)
    ? fallback
    : Math.min(5, Math.max(1, Math.round(grade)))
}
