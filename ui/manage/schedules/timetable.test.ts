import { expect, test } from 'vitest'
import { parseTimetable, timetableToCron, weekdayAskedFor } from './timetable.ts'

test.each([
  ['30 7 * * 6', { preset: 'weekly', time: '07:30', day: 6 }, '30 7 * * 6'],
  ['05 07 * * *', { preset: 'daily', time: '07:05' }, '5 7 * * *'],
  ['15 * * * *', { preset: 'hourly', minute: 15 }, '15 * * * *'],
  ['0 9 * * 1,3', { preset: 'custom' }, '0 9 * * 1,3'],
  ['0 9 * * 7', { preset: 'custom' }, '0 9 * * 7'],
  ['0 9 * * 1#1', { preset: 'monthly', week: '#1', day: 1 }, '0 9 * * 1#1'],
  ['0 9 * * 5L', { preset: 'monthly', week: 'L', day: 5 }, '0 9 * * 5L'],
  ['0 9 15 * *', { preset: 'monthly', week: 'date', date: 15 }, '0 9 15 * *'],
  ['0 9 31 * *', { preset: 'custom' }, '0 9 31 * *'],
  ['0 9 * * *L', { preset: 'custom' }, '0 9 * * *L'],
  ['0 9 1 * 1', { preset: 'custom' }, '0 9 1 * 1'],
  ['0  8 * * *', { preset: 'custom' }, '0  8 * * *'],
])('opens "%s" as %o', (cron, form, written) => {
  expect(parseTimetable(cron)).toMatchObject(form)
  expect(timetableToCron(parseTimetable(cron))).toBe(written)
})

test.each([
  ['Every Sunday tell me what to buy', 0],
  ['Write to the team on fridays', 5],
  ['Every Monday and every Thursday, count the files', undefined],
  ['Sort what came since Monday', undefined],
])('reads the day that "%s" asks for', (request, day) => {
  expect(weekdayAskedFor(request)).toBe(day)
})
