import type { AgentBudget } from '../types/agent.ts'
import type { TaskBudget, TaskUsage } from '../types/task.ts'

/**
 * The budget of a task that the user lets go on after it reached a limit of its own. Each reached limit gets one
 * further helping, never more than the agent has for a whole run; the others stay.
 */
export function furtherBudget(budget: TaskBudget, used: TaskUsage, perRun: AgentBudget): TaskBudget {
  const extend = (limit: number, spent: number, helping: number) =>
    spent >= limit ? spent + Math.min(limit, helping) : limit
  return {
    maxCostUsd: extend(budget.maxCostUsd, used.costUsd, perRun.perRunUsd),
    maxSteps: extend(budget.maxSteps, used.modelCalls, perRun.maxSteps),
    maxDurationMs: extend(budget.maxDurationMs, used.activeMs, perRun.maxDurationMs),
  }
}
