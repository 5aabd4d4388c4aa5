import { UserError } from '@velmora/ground'

/** A timetable, read: which minutes, hours, days and months of the local wall clock match. Each list is indexed by value. */
export interface CronSpec {
  /** The text that it was read from, with single blanks; a shortcut stays as typed. */
  readonly source: string
  readonly minutes: readonly boolean[]
  readonly hours: readonly boolean[]
  /** From 1. */
  readonly daysOfMonth: readonly boolean[]
  /** From 1, January. */
  readonly months: readonly boolean[]
  /** From 0, Sunday. */
  readonly daysOfWeek: readonly boolean[]
  /** Which of the month's such weekdays is meant, from 1; null for all of them. */
  readonly weekOfMonth: number | 'last' | null
  /** Whether the field was anything but "*". Of two such day fields, either one is enough for a day to match. */
  readonly domRestricted: boolean
  readonly dowRestricted: boolean
  /** It names single times of the day, "at 8 and at 20", and no range or step. */
  readonly namesTimes: boolean
}

/** A timetable can't be read. The message says what is wrong with it. */
export class CronError extends UserError {
  override readonly name = 'CronError'
}
