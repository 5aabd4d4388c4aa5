import { expect, test } from 'vitest'
import { parseTimetable, timetableToCron } from './timetable.ts'

test.each([
  ['30 7 * * 6', { preset: 'weekly', time: '07:30', day: 6 }, '30 7 * * 6'],
  ['05 07 * * *', { preset: 'daily', time: '07:05' }, '5 7 * * *'],
  ['15 * * * *', { preset: 'hourly', minute: 15 }, '15 * * * *'],
  ['0 9 * * 1,3', { preset: 'custom' }, '0 9 * * 1,3'],
  ['0 9 * * 7', { preset: 'custom' }, '0 9 * * 7'],
  ['0  8 * * *', { preset: 'custom' }, '0  8 * * *'],
])('opens "%s" as %o', (cron, form, written) => {
  expect(parseTimetable(cron)).toMatchObject(form)
  expect(timetableToCron(parseTimetable(cron))).toBe(written)
})
