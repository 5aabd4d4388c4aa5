import { expect, test, vi } from 'vitest'
import { keptFor, look, untilClosed, watchKept } from './visitScripts.ts'

test.each([
  ['the user closes', false],
  ['the question closes', true],
])('keeps the sign-in of a window that %s', async (_, isAnswered) => {
  vi.useFakeTimers()
  let reads = 0
  const page = {
    context: () => browser,
    url: () => 'https://a.example/',
    evaluate: async () => [],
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
  const given = page as unknown as Parameters<typeof untilClosed>[0]
  const left = untilClosed(given, look, watchKept, keptFor, async () => false)
  await vi.advanceTimersByTimeAsync(10_000)
  vi.useRealTimers()
  expect(await left).toMatchObject({ cookies: [{ value: 'ann signed in' }] })
})

test('finds what a sign-in has left, and not what was there before or came to other sites', async () => {
  const before = { name: 'seen', domain: '.post.example', value: '1' }
  const theme = { name: 'stored theme', domain: 'mail.post.example' }
  const advert = { name: 'id', domain: '.adverts.example', value: '7' }
  const token = { name: 'stored token', domain: 'mail.post.example' }
  const user = { name: 'user', domain: '.post.example' }
  const browser = {
    first: [before],
    pages: () => [{ url: () => 'https://mail.post.example/' }],
  }
  const kept = vi.fn(async () => [before, theme, advert, token, { ...user, value: 'ann' }])
  kept.mockResolvedValueOnce([before, theme, advert])
  const findLeft = watchKept(browser as unknown as Parameters<typeof watchKept>[0], kept)
  expect(await findLeft()).toEqual([])
  expect(await findLeft()).toEqual([token, user])
})
