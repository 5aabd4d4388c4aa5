import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { showWithoutTray } from './showWithoutTray.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test.each([
  [true, 0],
  [false, 1],
])('a hidden start with a tray: %s', (hosted, shown) => {
  const showWindow = vi.fn()
  let supported = false
  showWithoutTray({ supported: () => supported }, showWindow)
  vi.advanceTimersByTime(10_000)
  supported = hosted
  vi.advanceTimersByTime(10_000)
  expect(showWindow).toHaveBeenCalledTimes(shown)
})
