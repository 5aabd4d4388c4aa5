import { afterEach, describe, expect, test, vi } from 'vitest'
import {
  formatBudget,
  formatClock,
  formatCost,
  formatDuration,
  formatUntil,
  formatWhen,
  greeting,
} from './format.ts'

const HOUR = 3_600_000

afterEach(() => void vi.useRealTimers())

test('amounts', () => {
  expect([0, -1, Number.NaN, 0.05, 0.1, 12.3].map(formatCost)).toEqual([
    '$0.00',
    '$0.00',
    '$0.00',
    '$0.050',
    '$0.10',
    '$12.30',
  ])
  expect([-3, 2, Number.POSITIVE_INFINITY].map(formatBudget)).toEqual(['$0.00', '$2.00', '$0.00'])
})

test.each([
  [400, '0 s'],
  [59_400, '59 s'],
  [59_600, '1 min'],
  [61_000, '1 min 1 s'],
  [2 * HOUR, '2 h 00 min'],
  [2 * HOUR - 400, '2 h 00 min'],
])('%i ms last %s', (ms, text) => {
  expect(formatDuration(ms)).toBe(text)
})

describe('at five past midnight', () => {
  const now = new Date(2026, 2, 1, 0, 5, 9)

  test('times are told from the calendar date', () => {
    vi.useFakeTimers({ now })
    expect(formatClock(now)).toBe('00:05:09')
    expect(formatWhen(now)).toBe('Today 00:05')
    expect(formatWhen(new Date(2026, 1, 28, 0, 1))).toBe('Yesterday 00:01')
    expect(formatWhen(new Date(2026, 1, 27, 23, 59))).toMatch(/27.* 23:59$/)
    expect(formatWhen(null)).toBe('—')
  })

  test.each([
    [0, 'expired'],
    [20_000, 'in 1 min'],
    [59.6 * 60_000, 'in 1 h'],
    [47 * HOUR, 'in 47 h'],
    [48 * HOUR, 'in 2 days'],
  ])('%i ms ahead is "%s"', (ahead, text) => {
    vi.useFakeTimers({ now })
    expect(formatUntil(new Date(now.getTime() + ahead).toISOString())).toBe(text)
  })
})

test('greetings follow the hour', () => {
  const at = (hour: number, minute = 0) => greeting(new Date(2026, 0, 1, hour, minute))
  expect([at(4, 59), at(5), at(12), at(18)]).toEqual([
    'Good evening.',
    'Good morning.',
    'Good afternoon.',
    'Good evening.',
  ])
})
