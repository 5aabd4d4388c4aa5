import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { Retries } from './Retries.ts'

const MINUTE = 60_000

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test.each([
  ['a minute', MINUTE, 2 * MINUTE, 6],
  ['an hour', 60 * MINUTE, 2 * 60 * MINUTE, 12],
  ['a day', 24 * 60 * MINUTE, 25 * 60 * MINUTE, 40],
])('what comes %s late is found soon after, with few attempts', (_, comesAfter, foundBefore, most) => {
  const start = Date.now()
  let foundAfter: number | undefined
  const attempt = vi.fn(() => {
    if (Date.now() - start < comesAfter) retries.fail()
    else {
      retries.succeed()
      foundAfter = Date.now() - start
    }
  })
  const retries = new Retries(attempt, { firstMs: 5_000, longestMs: 60 * MINUTE })
  attempt()
  vi.advanceTimersByTime(48 * 60 * MINUTE)
  expect(foundAfter).toBeLessThan(foundBefore)
  expect(attempt.mock.calls.length).toBeLessThanOrEqual(most)
})

test('what works for a moment only is tried ever more rarely, until it has lasted', () => {
  const attempt = vi.fn()
  const retries = new Retries(attempt, { firstMs: 1_000, longestMs: MINUTE })
  const waitAfter = (workedMs: number) => {
    attempt.mockClear()
    retries.succeed()
    vi.advanceTimersByTime(workedMs)
    retries.fail()
    for (let waited = 1; ; waited++) {
      vi.advanceTimersByTime(1_000)
      if (attempt.mock.calls.length > 0) return waited
    }
  }
  expect([waitAfter(10), waitAfter(10), waitAfter(10), waitAfter(MINUTE)]).toEqual([1, 2, 4, 1])
})
