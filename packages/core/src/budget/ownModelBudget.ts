import type { ModelProvider } from '../agent/contract.ts'
import { DEFAULT_AGENT_ID, NEW_SPECIALIST } from '../types/agent.ts'
import { AGENT_RANGES } from '../types/limits.ts'
import { DEFAULT_TASK_BUDGET, type Task } from '../types/task.ts'

/** The time limit that an agent comes with. */
function usualDurationMs(agentId: string): number {
  return (agentId === DEFAULT_AGENT_ID ? DEFAULT_TASK_BUDGET : NEW_SPECIALIST.budget).maxDurationMs
}

/**
 * A budget as it holds with this model. One that runs on this computer is slow and costs nothing, so it gets the longest
 * time that can be set, unless the user has set another than the usual one.
 */
export function budgetWith<Budget extends { readonly maxDurationMs: number }>(
  model: Pick<ModelProvider, 'id'>,
  agentId: string,
  budget: Budget,
): Budget {
  if (model.id !== 'local' || budget.maxDurationMs !== usualDurationMs(agentId)) return budget
  return { ...budget, maxDurationMs: AGENT_RANGES.maxDurationMs[1] }
}

/** Whether a task has worked for so long that others of its agent go first. */
export function hasHadItsTurn({ agentId }: Pick<Task, 'agentId'>, activeMs: number): boolean {
  return activeMs >= usualDurationMs(agentId)
}
