import { expect, it } from 'vitest'
import { NO_USAGE } from '../types/task.ts'
import { furtherBudget } from './furtherBudget.ts'

const perRun = { perRunUsd: 2, perDayUsd: 10, maxSteps: 60, maxDurationMs: 1_000 }
it('gives each reached limit one further helping, never more than a whole run of the agent', () => {
  const budget = { maxCostUsd: 5, maxSteps: 10, maxDurationMs: 1_000 }
  expect(furtherBudget(budget, { ...NO_USAGE, costUsd: 5.5, modelCalls: 10, activeMs: 999 }, perRun)).toEqual(
    {
      maxCostUsd: 7.5,
      maxSteps: 20,
      maxDurationMs: 1_000,
    },
  )
})
