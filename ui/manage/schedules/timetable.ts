/** How the form holds a timetable; each preset uses some of the fields. */
export interface TimetableForm {
  readonly preset: 'weekdays' | 'daily' | 'weekly' | 'hourly' | 'custom'
  /** "HH:MM". */
  readonly time: string
  readonly minute: number
  /** From 0, Sunday. */
  readonly day: number
  readonly cron: string
}

export const NEW_TIMETABLE: TimetableForm = {
  preset: 'weekdays',
  time: '08:00',
  minute: 0,
  day: 1,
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
  const [, minute, hour, days] = /^(\d{1,2}) (\d{1,2}) \* \* (\*|1-5|[0-6])$/.exec(cron) ?? []
  if (minute && hour && days) {
    const timed = { ...custom, time: `${pad2(Number(hour))}:${pad2(Number(minute))}` }
    if (days === '*') return { ...timed, preset: 'daily' }
    if (days === '1-5') return { ...timed, preset: 'weekdays' }
    return { ...timed, preset: 'weekly', day: Number(days) }
  }
  const [, everyHour] = /^(\d{1,2}) \* \* \* \*$/.exec(cron) ?? []
  return everyHour ? { ...custom, preset: 'hourly', minute: Number(everyHour) } : custom
}

export function timetableToCron({ preset, time, minute, day, cron }: TimetableForm): string {
  const [hours, minutes] = time.split(':').map(Number)
  const at = `${minutes} ${hours} * *`
  switch (preset) {
    case 'daily':
      return `${at} *`
    case 'weekdays':
      return `${at} 1-5`
    case 'weekly':
      return `${at} ${day}`
    case 'hourly':
      return `${minute} * * * *`
    case 'custom':
      return cron.trim()
  }
}

export function pad2(value: number): string {
  return String(value).padStart(2, '0')
}
