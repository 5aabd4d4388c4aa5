import type { FireTimes } from './cron/fireTimes.ts'
import type { MissedPolicy, ScheduleRun } from './records.ts'

/** What is done about one time, or about several at once. Only "missed_skipped" starts nothing. */
export interface Decision extends Pick<ScheduleRun, 'scheduledFor' | 'missedCount' | 'detail'> {
  readonly outcome: 'started' | 'missed_run' | 'missed_skipped'
}

/** Hardly a computer is off for as long: rather, its clock is years ahead, or was years behind. */
const TOO_LONG_MS = 366 * 24 * 60 * 60_000

interface Circumstances {
  /** How late a run may be and still count as on time. */
  readonly graceMs: number
  /** Since when nothing could be saved, if something fell due then. */
  readonly stuckSince?: number | undefined
}

/** Decides about all that fell due since the last look, at least one time. */
export function decideDue(
  { times, count }: FireTimes,
  policy: MissedPolicy,
  now: number,
  { graceMs, stuckSince }: Circumstances,
): readonly Decision[] {
  const first = iso(times[0])
  const latest = iso(times.at(-1))
  const isOnTime = now - Date.parse(latest) <= graceMs
  const missed = isOnTime ? count - 1 : count
  const isAllStuck = stuckSince !== undefined && Date.parse(first) >= stuckSince - graceMs
  const why = stuckSince === undefined ? AWAY : isAllStuck ? STUCK : `${AWAY}, or ${STUCK}`
  const onTime = { scheduledFor: latest, outcome: 'started', missedCount: 0, detail: 'On time.' } as const
  if (missed === 0) return [onTime]

  const skipped = {
    scheduledFor: isOnTime ? first : latest,
    outcome: 'missed_skipped',
    missedCount: missed - 1,
    detail: `${missedRuns(missed, first, why)} Skipped, as this schedule is set to.`,
  } as const
  if (now - Date.parse(first) > TOO_LONG_MS) {
    // It stands for no time: those that really come are still to be decided.
    const detail = `${missedRuns(missed, first, why)} Skipped, since more than a year seems to have passed: the computer’s clock may be wrong.`
    const unsure = { ...skipped, scheduledFor: null, detail }
    return isOnTime ? [unsure, onTime] : [unsure]
  }
  if (policy === 'skip') return isOnTime ? [skipped, onTime] : [skipped]
  if (isOnTime) {
    const covers = `It also covers ${missed} missed ${missed === 1 ? 'run' : 'runs'}.`
    return [{ ...onTime, missedCount: missed, detail: `On time. ${covers}` }]
  }
  const detail = `${missedRuns(missed, first, why)} Running once now, as this schedule is set to.`
  return [{ scheduledFor: latest, outcome: 'missed_run', missedCount: missed - 1, detail }]
}

const AWAY = 'Velmora was not running or the computer was asleep'
const STUCK = 'nothing could be saved because the disk was full or out of reach'

function missedRuns(count: number, first: string, why: string): string {
  return count === 1 ? `1 run fell due while ${why}.` : `${count} runs fell due while ${why} (from ${first}).`
}

function iso(time: number | undefined): string {
  if (time === undefined) throw new Error('Nothing fell due.')
  return new Date(time).toISOString()
}
