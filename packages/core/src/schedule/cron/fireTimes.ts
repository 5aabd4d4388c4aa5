import type { CronSpec } from './CronSpec.ts'

// When a timetable falls due on this computer's wall clock. Times are milliseconds since 1970.

const MINUTE = 60_000
const DAY = 24 * 60 * MINUTE
const MAX_STEPS = 1_000_000
const MAX_COUNT = 600_000

/**
 * The first time after `after`; none when nothing matches within the horizon. A time that the clocks skip does not
 * come on that day, and one that they repeat comes once.
 */
export function nextFireAfter(spec: CronSpec, after: number, horizonYears = 5): number | undefined {
  const limit = after + horizonYears * 366 * DAY
  let time = (Math.floor(after / MINUTE) + 1) * MINUTE
  for (let step = 0; step < MAX_STEPS && time <= limit; step++) {
    const candidate = nextCandidate(spec, new Date(time))
    if (candidate === undefined) return time
    // Where clocks went back by more than an hour, a wall clock's first occurrence can lie behind.
    time = candidate > time ? candidate : time + MINUTE
  }
  return undefined
}

export interface FireTimes {
  /** The first ones and, as the last entry, the newest. */
  readonly times: readonly number[]
  readonly count: number
}

/** The times after `from`, up to and including `to`. At most `max` of them are kept; all are counted. */
export function fireTimesBetween(spec: CronSpec, from: number, to: number, max = 1000): FireTimes {
  const times: number[] = []
  let count = 0
  let cursor = from
  while (count <= MAX_COUNT) {
    const horizonYears = Math.max(1, (to - cursor) / (365 * DAY) + 1)
    const next = nextFireAfter(spec, cursor, horizonYears)
    if (next === undefined || next > to) break
    count++
    if (times.length < max) times.push(next)
    else times[max - 1] = next
    cursor = next
  }
  return { times, count }
}

/** Where to look on, leaving out as much as certainly doesn't match; nothing when the date itself does. */
function nextCandidate(spec: CronSpec, date: Date): number | undefined {
  const year = date.getFullYear()
  const month = date.getMonth()
  const day = date.getDate()
  const hour = date.getHours()
  if (!spec.months[month + 1]) return new Date(year, month + 1, 1).getTime()
  if (!dayMatches(spec, date)) return new Date(year, month, day + 1).getTime()
  if (!spec.hours[hour]) {
    const next = new Date(year, month, day, hour + 1)
    // Clocks can change in the middle of an hour, and what is left of the next one then begins at once.
    const isChanging = next.getTimezoneOffset() !== date.getTimezoneOffset()
    return isChanging ? date.getTime() + MINUTE : next.getTime()
  }
  const fits = spec.minutes[date.getMinutes()] && !isRepeatedWallClock(date)
  return fits ? undefined : date.getTime() + MINUTE
}

function dayMatches(spec: CronSpec, date: Date): boolean {
  const byMonth = spec.daysOfMonth[date.getDate()] === true
  const byWeek = spec.daysOfWeek[date.getDay()] === true && isInWeek(spec, date)
  if (spec.domRestricted && spec.dowRestricted) return byMonth || byWeek
  return (byMonth || !spec.domRestricted) && (byWeek || !spec.dowRestricted)
}

function isInWeek({ weekOfMonth }: CronSpec, date: Date): boolean {
  const day = date.getDate()
  if (weekOfMonth === 'last') return day + 7 > new Date(date.getFullYear(), date.getMonth() + 1, 0).getDate()
  return weekOfMonth === null || Math.ceil(day / 7) === weekOfMonth
}

/** Whether the clocks went back lately and have shown this minute before. */
function isRepeatedWallClock(date: Date): boolean {
  const offset = date.getTimezoneOffset()
  const shift = offset - new Date(date.getTime() - 180 * MINUTE).getTimezoneOffset()
  // The same wall clock is shown by two times exactly when they lie apart by the change of the offset.
  return shift > 0 && new Date(date.getTime() - shift * MINUTE).getTimezoneOffset() === offset - shift
}
