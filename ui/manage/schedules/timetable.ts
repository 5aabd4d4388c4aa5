/** How the form holds a timetable; each preset uses some of the fields. */
export interface TimetableForm {
  readonly preset: 'weekdays' | 'daily' | 'weekly' | 'monthly' | 'hourly' | 'custom'
  /** "HH:MM". */
  readonly time: string
  readonly minute: number
  /** From 0, Sunday. */
  readonly day: number
  /** Which of the month's such days; "date" for a day by its number. */
  readonly week: (typeof WEEKS)[number] | 'date'
  /** From 1. Not every month has those after the 28th. */
  readonly date: number
  readonly cron: string
}

/** As the scheduler writes them: the first to the fourth, and the last. */
const WEEKS = ['#1', '#2', '#3', '#4', 'L'] as const

export const LAST_DATE = 28

export const NEW_TIMETABLE: TimetableForm = {
  preset: 'weekdays',
  time: '08:00',
  minute: 0,
  day: 1,
  week: '#1',
  date: 1,
  cron: '0 8 * * 1-5',
}

export const WEEKDAY_NAMES = [
  'Sunday',
  'Monday',
  'Tuesday',
  'Wednesday',
  'Thursday',
  'Friday',
  'Saturday',
] as const

/** What has no preset stays as its text. Whether the numbers make sense is for the scheduler to say. */
export function parseTimetable(cron: string): TimetableForm {
  const custom: TimetableForm = { ...NEW_TIMETABLE, preset: 'custom', cron }
  const [, minute, hour, date, days, day, which] =
    /^(\d{1,2}) (\d{1,2}) (\*|[1-9]|1\d|2[0-8]) \* (\*|1-5|([0-6])(#[1-4]|L)?)$/.exec(cron) ?? []
  if (minute && hour && date) {
    const timed = { ...custom, time: `${pad2(Number(hour))}:${pad2(Number(minute))}` }
    if (date !== '*')
      return days === '*' ? { ...timed, preset: 'monthly', week: 'date', date: Number(date) } : custom
    if (days === '*') return { ...timed, preset: 'daily' }
    if (days === '1-5') return { ...timed, preset: 'weekdays' }
    const week = WEEKS.find(each => each === which)
    return { ...timed, day: Number(day), ...(week ? { preset: 'monthly', week } : { preset: 'weekly' }) }
  }
  const [, everyHour] = /^(\d{1,2}) \* \* \* \*$/.exec(cron) ?? []
  return everyHour ? { ...custom, preset: 'hourly', minute: Number(everyHour) } : custom
}

export function timetableToCron(timetable: TimetableForm): string {
  const { preset, time, minute, day, week, date, cron } = timetable
  const [hours, minutes] = time.split(':').map(Number)
  const at = `${minutes} ${hours}`
  switch (preset) {
    case 'daily':
      return `${at} * * *`
    case 'weekdays':
      return `${at} * * 1-5`
    case 'weekly':
      return `${at} * * ${day}`
    case 'monthly':
      return week === 'date' ? `${at} ${date} * *` : `${at} * * ${day}${week}`
    case 'hourly':
      return `${minute} * * * *`
    case 'custom':
      return cron.trim()
  }
}

/** The one weekday on which a request is to run, by its own words: "Every Sunday tell me …". */
export function weekdayAskedFor(request: string): number | undefined {
  const names = WEEKDAY_NAMES.join('|')
  const pattern = new RegExp(`\\b(?:every|each)\\s+(${names})\\b|\\bon\\s+(${names})s\\b`, 'gi')
  const found = [...request.matchAll(pattern)].map(([, every, on]) => (every ?? on ?? '').toLowerCase())
  const [name] = found
  if (!name || found.some(other => other !== name)) return undefined
  return WEEKDAY_NAMES.findIndex(day => day.toLowerCase() === name)
}

export function pad2(value: number): string {
  return String(value).padStart(2, '0')
}
