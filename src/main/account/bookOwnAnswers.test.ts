import { DEFAULT_AGENT_ID, SqliteStore, spentToday } from '@velmora/core'
import { expect, test, vi } from 'vitest'
import { bookOwnAnswers } from './bookOwnAnswers.ts'

const tokens = { inputTokens: 1_000_000, outputTokens: 0, cacheWriteTokens: 0, cacheReadTokens: 0 }

test('counts toward the day, and takes nothing from the operator', async () => {
  const store = await SqliteStore.open(':memory:')
  const warn = vi.fn()
  const spent = bookOwnAnswers({ store, log: { warn } }, 'council')
  spent('claude-opus-5-5', tokens)
  const now = new Date()
  expect(spentToday(store, now)).toBe(4)
  expect(spentToday(store, now, DEFAULT_AGENT_ID)).toBe(0)
  store.close()
  // The answer comes all the same.
  spent('claude-opus-5-5', tokens)
  expect(warn).toHaveBeenCalledOnce()
})
