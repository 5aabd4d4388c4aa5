import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { endWhenStuck } from './endWhenStuck.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('a page that doesn’t answer for long is ended, as often as it takes, and again after it came back', async () => {
  let refusals = 1
  const ended = vi.fn()
  let answer = (): void => {}
  let signsOfLife = 0
  const send = vi.fn(async (method: string) => {
    if (method === 'Runtime.evaluate') await new Promise<void>(resolve => (answer = resolve))
    if (method === 'Page.crash' && refusals-- <= 0) {
      ended()
      answer()
    }
    return {} as never
  })
  const off = endWhenStuck({ send }, () => signsOfLife)
  const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1000)
  for (let look = 0; look < 3; look++) {
    signsOfLife++
    await pass(5)
  }
  expect(send).not.toHaveBeenCalled()
  for (let slow = 0; slow < 3; slow++) {
    await pass(15)
    answer()
  }
  expect(ended).not.toHaveBeenCalled()
  await pass(25)
  expect(ended).toHaveBeenCalledTimes(1)
  await pass(20)
  expect(ended).toHaveBeenCalledTimes(2)
  off()
  await pass(60)
  expect(ended).toHaveBeenCalledTimes(2)
})
