import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { endWhenStuck } from './endWhenStuck.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('a page is ended once when it doesn’t answer for long, and again after it came back', async () => {
  const crash = vi.fn()
  let answer = (): void => {}
  const off = endWhenStuck({
    async send(method) {
      if (method === 'Page.crash') crash()
      else await new Promise<void>(resolve => (answer = resolve))
      return {} as never
    },
  })
  const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
  for (let slow = 0; slow < 3; slow++) {
    await pass(15)
    answer()
  }
  expect(crash).not.toHaveBeenCalled()
  for (const times of [1, 2]) {
    await pass(60)
    expect(crash).toHaveBeenCalledTimes(times)
    answer()
  }
  off()
  await pass(60)
  expect(crash).toHaveBeenCalledTimes(2)
})
