import type { FireTimes } from './cron/fireTimes.ts'
import type { ScheduleRun } from './records.ts'

/**
 * The times that no run stands for yet. They come again when the clock was wrong for a moment, behind or ahead, and
 * nothing is paid twice. A run that made up for others stands for those before it, too.
 */
export function withoutDecided(
  { times, count }: FireTimes,
  runs: readonly Pick<ScheduleRun, 'scheduledFor' | 'missedCount'>[],
): FireTimes {
  const decided = new Set<number>()
  for (const { scheduledFor, missedCount } of runs) {
    const place = scheduledFor === null ? -1 : times.indexOf(Date.parse(scheduledFor))
    for (let earlier = place; earlier >= Math.max(place - missedCount, 0); earlier--) decided.add(earlier)
  }
  const left = times.filter((_, place) => !decided.has(place))
  return { times: left, count: count - decided.size }
}
