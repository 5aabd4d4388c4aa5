import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { firstPicture } from './firstPicture.ts'

beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

test('nothing waits for a page that never loads, and nothing at all without a window', async () => {
  await firstPicture(undefined)
  const shown = vi.fn()
  void firstPicture({ page: { on: () => () => {}, run: async () => {} } }).then(shown)
  await vi.advanceTimersByTimeAsync(5_000)
  expect(shown).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(5_000)
  expect(shown).toHaveBeenCalled()
})
