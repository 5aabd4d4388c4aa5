import { CronError, type CronSpec } from './CronSpec.ts'

/**
 * Reads the familiar five fields, minute hour day month weekday, or a shortcut such as "@daily". As elsewhere, "1#2" is
 * the month's second Monday, and "1L" its last.
 */
export function parseCron(expression: string): CronSpec {
  const source = expression.trim().replace(/\s+/g, ' ')
  if (!source) throw new CronError('The schedule is empty.')
  const parts = expanded(source).split(' ')
  const [minute, hour, day, month, weekday] = parts
  if (parts.length !== 5 || !minute || !hour || !day || !month || !weekday)
    throw new CronError(`A schedule needs 5 fields (minute hour day month weekday); got ${parts.length}.`)
  const minutes = parseField(minute, FIELDS.minute)
  const hours = parseField(hour, FIELDS.hour)
  const daysOfMonth = parseField(day, FIELDS.day)
  const months = parseField(month, FIELDS.month)
  const [, which, week] = /^(\w+?)(?:#([1-5])|L)$/i.exec(weekday) ?? []
  const [sunday, ...weekdays] = parseField(which ?? weekday, FIELDS.weekday)
  return {
    source,
    minutes,
    hours,
    daysOfMonth,
    months,
    // Sunday is 0 and 7.
    daysOfWeek: [sunday === true || weekdays[6] === true, ...weekdays.slice(0, 6)],
    weekOfMonth: which === undefined ? null : week === undefined ? 'last' : Number(week),
    domRestricted: day !== '*',
    dowRestricted: weekday !== '*',
    namesTimes: [minute, hour].every(field => /^[\d,]+$/.test(field)),
  }
}

interface Field {
  readonly label: string
  readonly min: number
  readonly max: number
  /** The last value that "*" and an open range with a step reach. */
  readonly last: number
  /** In order; the first one stands for `min`. */
  readonly names?: readonly string[]
}

const MONTH_NAMES = ['jan', 'feb', 'mar', 'apr', 'may', 'jun', 'jul', 'aug', 'sep', 'oct', 'nov', 'dec']
const DAY_NAMES = ['sun', 'mon', 'tue', 'wed', 'thu', 'fri', 'sat']

const FIELDS = {
  minute: { label: 'minute', min: 0, max: 59, last: 59 },
  hour: { label: 'hour', min: 0, max: 23, last: 23 },
  day: { label: 'day of month', min: 1, max: 31, last: 31 },
  month: {
    label: 'month',
    min: 1,
    max: 12,
    last: 12,
    names: MONTH_NAMES,
  },
  weekday: {
    label: 'day of week',
    min: 0,
    max: 7,
    last: 6,
    names: DAY_NAMES,
  },
} satisfies Record<string, Field>

const MACROS = new Map([
  ['@yearly', '0 0 1 1 *'],
  ['@annually', '0 0 1 1 *'],
  ['@monthly', '0 0 1 * *'],
  ['@weekly', '0 0 * * 0'],
  ['@daily', '0 0 * * *'],
  ['@midnight', '0 0 * * *'],
  ['@hourly', '0 * * * *'],
])

function expanded(source: string): string {
  if (!source.startsWith('@')) return source
  const fields = MACROS.get(source.toLowerCase())
  if (!fields) throw new CronError(`Unknown schedule shortcut "${source}".`)
  return fields
}

/** The values that the field's list of items sets, from 0 to its maximum. */
function parseField(text: string, field: Field): boolean[] {
  const set = Array<boolean>(field.max + 1).fill(false)
  for (const item of text.split(',')) {
    if (!item) throw new CronError(`The ${field.label} field has an empty list item.`)
    const [range = '', stepText, ...more] = item.split('/')
    if (more.length > 0) throw new CronError(`"${item}" is not a valid ${field.label}.`)
    const step = stepText === undefined ? 1 : parseStep(stepText, field)
    const [from, to] = parseRange(range, stepText !== undefined, field)
    for (let value = from; value <= to; value += step) set[value] = true
  }
  return set
}

function parseStep(text: string, { label }: Field): number {
  const step = /^\d+$/.test(text) ? Number(text) : 0
  if (step < 1) throw new CronError(`"${text}" is not a valid step for the ${label}.`)
  return step
}

/** A single value with a step begins a range that runs to the field's end. */
function parseRange(text: string, hasStep: boolean, field: Field): readonly [from: number, to: number] {
  if (text === '*') return [field.min, field.last]
  if (!text.includes('-')) {
    const value = parseValue(text, field)
    return [value, hasStep ? field.last : value]
  }
  const [start, end, ...more] = text.split('-')
  if (!start || !end || more.length > 0) throw new CronError(`"${text}" is not a valid ${field.label} range.`)
  const from = parseValue(start, field)
  const to = parseValue(end, field)
  if (to < from) throw new CronError(`The ${field.label} range "${text}" runs backwards.`)
  return [from, to]
}

function parseValue(text: string, { label, min, max, names }: Field): number {
  const position = names?.indexOf(text.toLowerCase()) ?? -1
  if (position >= 0) return position + min
  if (!/^\d+$/.test(text)) throw new CronError(`"${text}" is not a valid ${label}.`)
  const value = Number(text)
  if (value < min || value > max)
    throw new CronError(`The ${label} must be between ${min} and ${max} (got ${value}).`)
  return value
}
