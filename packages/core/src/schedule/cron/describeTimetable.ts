import { CronError } from './CronSpec.ts'
import { describeCron } from './describeCron.ts'
import { nextFireAfter } from './fireTimes.ts'
import { parseCron } from './parseCron.ts'

/** What a timetable means, or what is wrong with it. */
export type TimetableDescription =
  | {
      readonly ok: true
      readonly description: string
      /** Null when it doesn't come within five years. */
      readonly next: string | null
    }
  | { readonly ok: false; readonly error: string }

export function describeTimetable(cron: string, now: Date): TimetableDescription {
  try {
    const spec = parseCron(cron)
    const next = nextFireAfter(spec, now.getTime())
    return {
      ok: true,
      description: describeCron(spec),
      next: next === undefined ? null : new Date(next).toISOString(),
    }
  } catch (error) {
    return { ok: false, error: timetableProblem(error) }
  }
}

export function timetableProblem(error: unknown): string {
  return error instanceof CronError ? error.message : 'The timetable is not valid.'
}
