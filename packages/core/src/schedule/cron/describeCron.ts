import { twoDigits } from '../../observation/localDay.ts'
import type { CronSpec } from './CronSpec.ts'

/** The timetable in plain words: "Weekdays at 08:00". One that would take too many of them is quoted. */
export function describeCron(spec: CronSpec): string {
  const [minute = 0, ...moreMinutes] = valuesOf(spec.minutes)
  const hours = valuesOf(spec.hours)
  const isOneMinute = moreMinutes.length === 0
  const isEveryDay = !spec.domRestricted && !spec.dowRestricted
  const isEveryHour = hours.length === 24 && isEveryDay && isEveryMonth(spec)

  if (isEveryHour && moreMinutes.length === 59) return 'Every minute'
  if (isEveryHour && isOneMinute)
    return minute === 0 ? 'Every hour, on the hour' : `Every hour at :${twoDigits(minute)}`

  const days = dayPhrase(spec)
  if (!isOneMinute || hours.length === 0 || hours.length > 4 || !days) return `Cron: ${spec.source}`
  const times = hours.map(hour => `${twoDigits(hour)}:${twoDigits(minute)}`)
  return `${days}${monthPhrase(spec)} at ${times.join(', ')}`
}

const WEEKS: Readonly<Record<string, string>> = {
  1: 'first',
  2: 'second',
  3: 'third',
  4: 'fourth',
  5: 'fifth',
  last: 'last',
}
const DAY_LABELS = ['Sunday', 'Monday', 'Tuesday', 'Wednesday', 'Thursday', 'Friday', 'Saturday']
const MONTH_LABELS = [
  ...['January', 'February', 'March', 'April', 'May', 'June'],
  ...['July', 'August', 'September', 'October', 'November', 'December'],
]

function dayPhrase(spec: CronSpec): string | undefined {
  if (spec.domRestricted && spec.dowRestricted) return undefined
  const days = valuesOf(spec.dowRestricted ? spec.daysOfWeek : spec.daysOfMonth)
  const each = isEveryMonth(spec) ? ' of every month' : ''
  if (spec.weekOfMonth) return `On the ${WEEKS[spec.weekOfMonth]} ${DAY_LABELS[days[0] ?? 0]}${each}`
  if (spec.dowRestricted) return weekdayPhrase(days)
  if (!spec.domRestricted) return 'Every day'
  if (days.length > 3) return undefined
  return `On the ${days.map(ordinal).join(', ')}${each}`
}

function weekdayPhrase(days: readonly number[]): string {
  if (days.join() === '1,2,3,4,5') return 'Weekdays'
  if (days.join() === '0,6') return 'Weekends'
  return `Every ${days.map(day => DAY_LABELS[day]).join(', ')}`
}

function monthPhrase(spec: CronSpec): string {
  if (isEveryMonth(spec)) return ''
  return ` in ${valuesOf(spec.months)
    .map(month => MONTH_LABELS[month - 1])
    .join(', ')}`
}

function isEveryMonth({ months }: CronSpec): boolean {
  return valuesOf(months).length === 12
}

function valuesOf(set: readonly boolean[]): number[] {
  return set.flatMap((isSet, value) => (isSet ? value : []))
}

function ordinal(day: number): string {
  const isTeen = day > 10 && day < 14
  return `${day}${(!isTeen && ['', 'st', 'nd', 'rd'][day % 10]) || 'th'}`
}
