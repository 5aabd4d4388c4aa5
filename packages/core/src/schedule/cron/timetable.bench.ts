import { performance } from 'node:perf_hooks'
import { median, type Report } from '../../../../../test/support/benchmark.ts'
import { fireTimesBetween, nextFireAfter } from './fireTimes.ts'
import { parseCron } from './parseCron.ts'

const YEAR = 365 * 24 * 3_600_000
const NOW = Date.UTC(2026, 2, 1)

export default function bench(report: Report) {
  for (const [name, cron] of [
    ['the next weekday at 8', '0 8 * * 1-5'],
    ['the next 29 February', '0 0 29 2 *'],
    ['that 30 February never comes', '0 0 30 2 *'],
  ] as const) {
    const timetable = parseCron(cron)
    report({
      name: `find ${name}`,
      value: `${timeOf(() => nextFireAfter(timetable, NOW)).toFixed(3)} ms`,
      against: 'at most 1 ms',
    })
  }
  const everyMinute = parseCron('* * * * *')
  report({
    name: 'count every minute of a month away',
    value: `${timeOf(() => fireTimesBetween(everyMinute, NOW, NOW + YEAR / 12)).toFixed(1)} ms`,
    against: '',
  })
}

function timeOf(work: () => unknown): number {
  const times = Array.from({ length: 25 }, () => {
    const begun = performance.now()
    work()
    return performance.now() - begun
  })
  return median(times)
}
