import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { endWhenStuck } from './endWhenStuck.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('a page is ended once when it doesn’t answer for long, and again after it came back', async () => {
  const crash = vi.fn()
  let answer = (): void => {}
  let messagesTaken = 0
  const send = vi.fn(async (method: string) => {
    if (method === 'Page.crash') crash()
    else await new Promise<void>(resolve => (answer = resolve))
    return {} as never
  })
  const off = endWhenStuck({ send }, () => messagesTaken)
  const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
  for (let look = 0; look < 3; look++) {
    messagesTaken++
    await pass(5)
  }
  expect(send).not.toHaveBeenCalled()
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
