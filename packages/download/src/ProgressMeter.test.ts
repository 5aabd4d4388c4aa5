import { expect, test, vi } from 'vitest'
import { ProgressMeter } from './ProgressMeter.ts'

test('goes on reporting when the clock is set back', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  const report = vi.fn()
  const meter = new ProgressMeter({ total: 9, resumedFrom: 0, everyMs: 0, report })
  meter.begin(0)
  meter.advance(1)
  vi.setSystemTime(Date.now() - 3_600_000)
  meter.advance(2)
  vi.useRealTimers()
  expect(report).toHaveBeenCalledTimes(2)
})
