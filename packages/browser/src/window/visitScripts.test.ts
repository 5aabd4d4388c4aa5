import { expect, test, vi } from 'vitest'
import { look, untilClosed, watchCookies } from './visitScripts.ts'

test.each([
  ['the user closes', false],
  ['the question closes', true],
])('keeps the sign-in of a window that %s', async (_, isAnswered) => {
  vi.useFakeTimers()
  let reads = 0
  const page = {
    context: () => browser,
    url: () => 'https://a.example/',
    evaluate: async () => ({}),
  }
  const browser = {
    isDone: false,
    opened: Promise.resolve(),
    on: () => {},
    close: async () => {},
    pages: () => (reads < 9 ? [page] : []),
    cookies: async () => {
      reads++
      browser.isDone = isAnswered && reads === 5
      // The last reading falls into the closing.
      return reads < 9 ? [{ name: 'user', value: `ann ${reads > 3 ? 'signed in' : ''}`, expires: -1 }] : []
    },
  }
  const left = untilClosed(page as unknown as Parameters<typeof untilClosed>[0], look, watchCookies)
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(await left).toMatchObject({ cookies: [{ value: 'ann signed in' }] })
})
