import { expect, it } from 'vitest'
import { RestartBudget } from './RestartBudget.ts'

it('allows three restarts in five minutes, each after a longer pause', () => {
  const budget = new RestartBudget()
  const minutes = [0, 1, 2, 3, 4.99, 5, 5.5, 6]
  expect(minutes.map(minute => budget.next(minute * 60_000))).toEqual([
    500,
    1_000,
    2_000,
    undefined,
    undefined,
    2_000,
    undefined,
    2_000,
  ])
  expect(budget.spent).toBe('3 times within 5 minutes')
})
