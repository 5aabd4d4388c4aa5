import { afterEach, expect, test, vi } from 'vitest'
import { startOfWeek } from './startOfWeek.ts'

afterEach(() => vi.unstubAllEnvs())

test.for([
  ['Europe/Berlin', '2026-06-21T23:30', '2026-06-15T00:00'],
  ['Europe/Berlin', '2026-06-22T00:00', '2026-06-22T00:00'],
  // Here the clocks change at midnight, so a day of that week begins at 01:00.
  ['America/Santiago', '2026-09-06T12:00', '2026-08-31T00:00'],
] as const)('in %s the week of %s began on %s', ([zone, time, monday]) => {
  vi.stubEnv('TZ', zone)
  expect(startOfWeek(Date.parse(time))).toBe(Date.parse(monday))
})
