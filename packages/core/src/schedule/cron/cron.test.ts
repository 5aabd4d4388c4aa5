import { afterEach, describe, expect, it, test } from 'vitest'
import { describeCron } from './describeCron.ts'
import { fireTimesBetween, nextFireAfter } from './fireTimes.ts'
import { parseCron } from './parseCron.ts'

test.each([
  ['   ', 'The schedule is empty.'],
  ['@every5', 'Unknown schedule shortcut "@every5".'],
  ['* * * *', 'A schedule needs 5 fields (minute hour day month weekday); got 4.'],
  ['60 * * * *', 'The minute must be between 0 and 59 (got 60).'],
  ['*/0 * * * *', '"0" is not a valid step for the minute.'],
  ['5-1/2 * * * *', 'The minute range "5-1" runs backwards.'],
  ['1,,2 * * * *', 'The minute field has an empty list item.'],
  ['1/2/3 * * * *', '"1/2/3" is not a valid minute.'],
  ['1-2-3 * * * *', '"1-2-3" is not a valid minute range.'],
  ['* * * * monday', '"monday" is not a valid day of week.'],
  ['* * * * 1#6', '"1#6" is not a valid day of week.'],
  ['* * 0 * *', 'The day of month must be between 1 and 31 (got 0).'],
])('refuses "%s"', (text, sentence) => {
  expect(() => parseCron(text)).toThrow(sentence)
})

test.each([
  ['  0   8 * *  MON-FRI ', 'Weekdays at 08:00'],
  ['30 7,19 * * *', 'Every day at 07:30, 19:30'],
  ['0 9 1,15 * *', 'On the 1st, 15th of every month at 09:00'],
  ['0 9 11,22,23 * *', 'On the 11th, 22nd, 23rd of every month at 09:00'],
  ['0 0 1 1 *', 'On the 1st in January at 00:00'],
  ['0 12 * 12 6,0', 'Weekends in December at 12:00'],
  ['0 12 * * 7', 'Every Sunday at 12:00'],
  ['*/15 9-17 * * 1-5', 'Cron: */15 9-17 * * 1-5'],
  ['0 0 13 * 5', 'Cron: 0 0 13 * 5'],
  ['0 9 * * 1#1', 'On the first Monday of every month at 09:00'],
  ['0 9 * 3,6 friL', 'On the last Friday in March, June at 09:00'],
  ['@Hourly', 'Every hour, on the hour'],
  ['5 * * * *', 'Every hour at :05'],
  ['* * * * *', 'Every minute'],
])('describes "%s" as "%s"', (text, words) => {
  expect(describeCron(parseCron(text))).toBe(words)
})

/** The next times as the wall clock shows them. */
function next(cron: string, after: Date, count: number): string[] {
  const times: string[] = []
  for (let time = after.getTime(); times.length < count; ) {
    const found = nextFireAfter(parseCron(cron), time)
    if (found === undefined) break
    time = found
    times.push(new Date(found).toString().slice(0, 21))
  }
  return times
}

test.each([
  // Exactly on a fire time, the next one is meant.
  ['0 8 * * *', ['Fri Jan 02 2026 08:00', 'Sat Jan 03 2026 08:00']],
  ['0 0 13 * 5', ['Fri Jan 02 2026 00:00', 'Fri Jan 09 2026 00:00', 'Tue Jan 13 2026 00:00']],
  ['5/20 8 * * *', ['Thu Jan 01 2026 08:05', 'Thu Jan 01 2026 08:25', 'Thu Jan 01 2026 08:45']],
  ['0 0 29 2 *', ['Tue Feb 29 2028 00:00', 'Sun Feb 29 2032 00:00']],
  // A step makes a day field restricted although it covers every day, so the weekday narrows nothing.
  ['0 9 */1 * 1', ['Thu Jan 01 2026 09:00', 'Fri Jan 02 2026 09:00']],
  ['0 0 30 2 *', []],
  ['0 9 * * Mon#1', ['Mon Jan 05 2026 09:00', 'Mon Feb 02 2026 09:00', 'Mon Mar 02 2026 09:00']],
  ['0 9 * * 7L', ['Sun Jan 25 2026 09:00', 'Sun Feb 22 2026 09:00', 'Sun Mar 29 2026 09:00']],
  ['0 9 * * 4#5', ['Thu Jan 29 2026 09:00', 'Thu Apr 30 2026 09:00']],
  ['0 0 * * 7/2', []],
])('finds when "%s" comes', (cron, times) => {
  expect(next(cron, new Date(2026, 0, 1, 8), Math.max(1, times.length))).toEqual(times)
})

it('counts every time, and keeps the first ones with the newest', () => {
  const from = Date.UTC(2026, 0, 1)
  const { times, count } = fireTimesBetween(parseCron('* * * * *'), from, from + 2000 * 60_000)
  expect(count).toBe(2000)
  expect(times.length).toBe(1000)
  expect(times.slice(-2)).toEqual([from + 999 * 60_000, from + 2000 * 60_000])
})

describe('when clocks change', () => {
  const zone = process.env.TZ
  afterEach(() => {
    if (zone === undefined) delete process.env.TZ
    else process.env.TZ = zone
  })

  // An hour, half an hour, two hours, midnights that don't exist, and a change at a quarter to three.
  test.each([
    ['Europe/Berlin', ['2026-03-29', '2026-10-25']],
    ['Australia/Lord_Howe', ['2026-04-04', '2026-10-03']],
    ['Antarctica/Troll', ['2026-03-29', '2026-10-25']],
    ['America/Santiago', ['2026-04-05', '2026-09-06']],
    ['Africa/Cairo', ['2026-04-24', '2026-10-29']],
    ['Pacific/Chatham', ['2026-04-04', '2026-09-26']],
  ])('in %s each minute of the wall clock counts once, and skipped ones never', (zone, days) => {
    process.env.TZ = zone
    for (const day of days) {
      const from = Date.parse(`${day}T00:00:00Z`) - 36 * 3_600_000
      const to = from + 4 * 1440 * 60_000
      expect(new Date(from).getTimezoneOffset()).not.toBe(new Date(to).getTimezoneOffset())
      const minutes = wallClock(zone, from, 4 * 1440)
      for (const [cron, matches] of TIMETABLES) {
        const expected = minutes.filter(({ text }) => matches.test(text)).map(({ time }) => time)
        const { times } = fireTimesBetween(parseCron(cron), from, to, 10_000)
        expect(times, `${cron} around ${day}`).toEqual(expected)
      }
    }
  })
})

const TIMETABLES: readonly (readonly [cron: string, matches: RegExp])[] = [
  ['* * * * *', /./],
  ['*/30 * * * *', /:[03]0$/],
  ['0 0 * * *', /00:00$/],
  ['30 2 * * *', /02:30$/],
  ['45 1 * * *', /01:45$/],
  ['0 * * * *', /:00$/],
  ['15 0-3 * * *', /0[0-3]:15$/],
  ['50 3 * * *', /03:50$/],
]

/** What a clock on the wall shows minute by minute; the first time only when it shows a minute twice. */
function wallClock(timeZone: string, from: number, count: number) {
  const format = new Intl.DateTimeFormat('en-GB', {
    timeZone,
    dateStyle: 'short',
    timeStyle: 'short',
    hourCycle: 'h23',
  })
  const seen = new Set<string>()
  return Array.from({ length: count }, (_, minute) => from + (minute + 1) * 60_000).flatMap(time => {
    const text = format.format(time)
    if (seen.has(text)) return []
    seen.add(text)
    return { time, text }
  })
}
