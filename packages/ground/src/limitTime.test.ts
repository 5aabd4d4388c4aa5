import { expect, it, onTestFinished, vi } from 'vitest'
import { limitTime } from './limitTime.ts'

it('lets the time begin anew, and takes a timer that sleep has delayed for no more than its own stretch', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { signal, extend, release } = limitTime(undefined, 12_000, new Error('Late.'))
  vi.advanceTimersByTime(11_000)
  extend()
  vi.advanceTimersByTime(11_999)
  expect(signal.aborted).toBe(false)
  vi.advanceTimersByTime(1)
  expect(signal.reason).toEqual(new Error('Late.'))
  release()

  const asleep = limitTime(undefined, 12_000)
  // As when the computer wakes: one timer is due, however late it is.
  vi.runOnlyPendingTimers()
  vi.runOnlyPendingTimers()
  expect(asleep.signal.aborted).toBe(false)
  vi.runOnlyPendingTimers()
  expect(asleep.signal.aborted).toBe(true)
})
