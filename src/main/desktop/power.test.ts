import type { PowerEvent } from '@velmora/platform'
import { expect, test, vi } from 'vitest'
import { watchPower } from './power.ts'

test('the desktop is back only when it is neither locked nor asleep, and each return wakes what is due', () => {
  const listeners = new Map<PowerEvent, () => void>()
  const power = {
    on(event: PowerEvent, listener: () => void) {
      listeners.set(event, listener)
      return () => listeners.delete(event)
    },
  }
  const log = { info: vi.fn(), warn: vi.fn(), error: vi.fn() }
  const setDesktopAvailability = vi.fn()
  const onWake = vi.fn()
  const stop = watchPower(power, { setDesktopAvailability }, log, onWake)
  for (const event of ['lock-screen', 'suspend', 'resume', 'unlock-screen'] as const) listeners.get(event)?.()

  expect(setDesktopAvailability.mock.calls).toEqual([
    [false, 'the screen is locked'],
    [false, 'the computer is going to sleep'],
    [false, 'the screen is locked'],
    [true, ''],
  ])
  expect(onWake).toHaveBeenCalledTimes(2)
  expect(log.info).toHaveBeenNthCalledWith(1, 'power: lock-screen (desktop unavailable)')
  stop()
  expect(listeners.size).toBe(0)
})
