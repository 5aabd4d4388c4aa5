const MINUTE = 60_000

export function formatCost(usd: number): string {
  if (!Number.isFinite(usd) || usd <= 0) return '$0.00'
  return `$${usd.toFixed(usd < 0.1 ? 3 : 2)}`
}

/** A limit: always in cents. */
export function formatBudget(usd: number): string {
  return `$${(Number.isFinite(usd) ? Math.max(0, usd) : 0).toFixed(2)}`
}

/** "42 s", "3 min 7 s", "1 h 05 min". */
export function formatDuration(ms: number): string {
  const seconds = Math.max(0, Math.round(ms / 1000))
  if (seconds < 60) return `${seconds} s`
  const minutes = Math.floor(seconds / 60)
  const rest = seconds % 60
  if (minutes < 60) return rest === 0 ? `${minutes} min` : `${minutes} min ${rest} s`
  return `${Math.floor(minutes / 60)} h ${String(minutes % 60).padStart(2, '0')} min`
}

/** Tokens a second. */
export function formatRate(rate: number | null | undefined): string {
  if (rate === null || rate === undefined) return '—'
  return rate >= 100 ? String(Math.round(rate)) : rate.toFixed(1)
}

/** The time of day: "09:41:07". */
export function formatClock(time: string | number | Date): string {
  return clockText(new Date(time))
}

/** "Today 09:41", "Yesterday 18:02" or the date and the time; a dash for no time. */
export function formatWhen(time: string | number | Date | null | undefined): string {
  if (time === null || time === undefined || time === '') return '—'
  const date = new Date(time)
  const day = date.toDateString()
  const yesterday = new Date()
  yesterday.setDate(yesterday.getDate() - 1)
  const name =
    day === new Date().toDateString()
      ? 'Today'
      : day === yesterday.toDateString()
        ? 'Yesterday'
        : dateText(date)
  return `${name} ${timeText(date)}`
}

/** The time left: "in 5 min", "in 23 h", "in 3 days" or "expired". */
export function formatUntil(time: string): string {
  const left = Date.parse(time) - Date.now()
  if (!(left > 0)) return 'expired'
  const minutes = Math.round(left / MINUTE)
  if (minutes < 60) return `in ${Math.max(1, minutes)} min`
  const hours = Math.round(minutes / 60)
  return hours < 48 ? `in ${hours} h` : `in ${Math.round(hours / 24)} days`
}

export function percentOf(value: number, total: number): number {
  return total > 0 ? Math.min(100, Math.max(0, (value / total) * 100)) : 0
}

/** "1 step", "3 steps". */
export function plural(count: number, word: string, pluralWord = `${word}s`): string {
  return `${count} ${count === 1 ? word : pluralWord}`
}

export function greeting(date: Date): string {
  const hour = date.getHours()
  if (hour >= 5 && hour < 12) return 'Good morning.'
  return hour >= 12 && hour < 18 ? 'Good afternoon.' : 'Good evening.'
}

/** What a failed call has to say to the user. */
export function thrownMessage(value: unknown): string {
  return value instanceof Error ? value.message : String(value)
}

const clockText = timeFormat({ hour: '2-digit', minute: '2-digit', second: '2-digit' })
const timeText = timeFormat({ hour: '2-digit', minute: '2-digit' })
const dateText = timeFormat({ year: 'numeric', month: '2-digit', day: '2-digit' })

/**
 * Building a formatter takes longer than drawing a row, so each is built once, when it is first needed. It would
 * keep the time zone of that moment, so it works in UTC and is given the wall clock's reading as if it were UTC.
 */
function timeFormat(options: Intl.DateTimeFormatOptions): (date: Date) => string {
  let formatter: Intl.DateTimeFormat | undefined
  return date => {
    formatter ??= new Intl.DateTimeFormat(undefined, { ...options, hourCycle: 'h23', timeZone: 'UTC' })
    return formatter.format(date.getTime() - date.getTimezoneOffset() * MINUTE)
  }
}
