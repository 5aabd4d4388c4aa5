import { expect, it } from 'vitest'
import { furtherBudget } from './furtherBudget.ts'

const perRun = { perRunUsd: 2, perDayUsd: 10, maxSteps: 60, maxDurationMs: 1_000 }
const unused = {
  costUsd: 0,
  inputTokens: 0,
  outputTokens: 0,
  cacheReadTokens: 0,
  cacheWriteTokens: 0,
  modelCalls: 0,
  toolCalls: 0,
  activeMs: 0,
}

it('gives each reached limit one further helping, never more than a whole run of the agent', () => {
  const budget = { maxCostUsd: 5, maxSteps: 10, maxDurationMs: 1_000 }
  expect(furtherBudget(budget, { ...unused, costUsd: 5.5, modelCalls: 10, activeMs: 999 }, perRun)).toEqual({
    maxCostUsd: 7.5,
    maxSteps: 20,
    maxDurationMs: 1_000,
  })
})
