import { expect, it } from 'vitest'
import { SqliteStore } from '../store/SqliteStore.ts'
import { sampleTask } from '../testing/records.ts'
import { createDefaultOperatorAgent } from '../types/agent.ts'
import type { TaskUsage } from '../types/task.ts'
import { checkBudget, GLOBAL_DAILY_BUDGET_SETTING } from './checkBudget.ts'
import { costOf } from './pricing.ts'

const operator = createDefaultOperatorAgent('2026-01-01T00:00:00.000Z')
const now = new Date(2026, 2, 29, 12)
const task = sampleTask('t')
const openStore = () => SqliteStore.open(':memory:')

function spend(store: SqliteStore, at: Date, amountUsd: number, more = {}) {
  const entry = { at: at.toISOString(), taskId: null, agentId: 'operator', category: 'model', detail: {} }
  store.addUsage({ id: String(Math.random()), ...entry, amountUsd, ...more })
}

it('prices unknown models like the dearest', () => {
  const tokens = { inputTokens: 0, outputTokens: 0, cacheWriteTokens: 0, cacheReadTokens: 0 }
  expect(costOf('claude-opus-5-5', { ...tokens, inputTokens: 1_000_000 })).toBe(4)
  expect(costOf('claude-opus-5-5-20260901', { ...tokens, inputTokens: 1_000_000 })).toBe(4)
  expect(costOf('claude-haiku-5-5', { ...tokens, outputTokens: 1000, cacheReadTokens: 100 })).toBe(0.000501)
  expect(costOf('constructor', { ...tokens, outputTokens: 1_000_000 })).toBe(50)
})

it('stops a task at its own limits: cost first, then steps, then time', async () => {
  const store = await openStore()
  const reason = (usage: Partial<TaskUsage>) => {
    const result = checkBudget({ ...task, usage: { ...task.usage, ...usage } }, operator, store, now)
    return result.ok ? 'ok' : result.reason
  }
  expect(reason({ costUsd: 2, modelCalls: 60 })).toBe('Task budget reached: $2.00 of $2.00.')
  expect(reason({ modelCalls: 60, activeMs: 1_800_000 })).toBe('Step limit reached: 60 of 60 model steps.')
  expect(reason({ activeMs: 1_800_000 })).toBe('Time limit reached: 30 of 30 minutes of active work.')
  expect(reason({ costUsd: 1.99, modelCalls: 59, activeMs: 1_799_999 })).toBe('ok')
})

it('caps what models cost since local midnight, per agent and over all', async () => {
  const store = await openStore()
  const check = (agent = operator) => checkBudget(task, agent, store, now)
  spend(store, new Date(2026, 2, 28, 23, 59), 50)
  spend(store, now, 50, { category: 'connection' })
  // A thousand cents reach ten dollars exactly, although their floating-point sum may not.
  for (let count = 0; count < 999; count++) spend(store, new Date(2026, 2, 29, 0, 0), 0.01)
  expect(check()).toEqual({ ok: true })
  spend(store, now, 0.01)
  const reason = "Velmora's daily budget reached: $10.00 of $10.00."
  expect(check()).toMatchObject({ ok: false, scope: 'agent_day', reason })
  expect(check({ ...operator, id: 'other' })).toMatchObject({
    ok: false,
    scope: 'global_day',
    reason: 'Daily model budget reached: $10.00 of $10.00.',
  })
  store.setSetting(GLOBAL_DAILY_BUDGET_SETTING, 20)
  expect(check({ ...operator, id: 'other' })).toEqual({ ok: true })
})
