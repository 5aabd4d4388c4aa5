import { expect, test, vi } from 'vitest'
import { Patience } from './Patience.ts'

test('Time that the computer slept doesn’t count', () => {
  const now = vi.spyOn(performance, 'now').mockReturnValue(0)
  const patience = new Patience(60_000)
  const isOverAt = (seconds: number) => {
    now.mockReturnValue(seconds * 1000)
    return patience.isOver()
  }
  expect([isOverAt(1), isOverAt(8 * 3600)]).toEqual([false, false])
  const looks = Array.from({ length: 60 }, (_, second) => isOverAt(8 * 3600 + second + 1))
  expect(looks.indexOf(true)).toBe(48)
})
