import type { ModelProvider } from '../agent/contract.ts'
import { DEFAULT_AGENT_ID, NEW_SPECIALIST } from '../types/agent.ts'
import { AGENT_RANGES } from '../types/limits.ts'
import { DEFAULT_TASK_BUDGET, type Task, type TaskBudget } from '../types/task.ts'

type RunLimits = Pick<TaskBudget, 'maxSteps' | 'maxDurationMs'>

/** The limits that an agent comes with. */
function usualLimits(agentId: string): RunLimits {
  return agentId === DEFAULT_AGENT_ID ? DEFAULT_TASK_BUDGET : NEW_SPECIALIST.budget
}

/**
 * A budget as it holds with this model. One that runs on this computer is slow and costs nothing, so it gets the longest
 * time and the most steps that can be set, unless the user has set others than the usual ones.
 */
export function budgetWith<Budget extends RunLimits>(
  model: Pick<ModelProvider, 'id'>,
  agentId: string,
  budget: Budget,
): Budget {
  if (model.id !== 'local') return budget
  const usual = usualLimits(agentId)
  const lifted = (limit: keyof RunLimits) =>
    budget[limit] === usual[limit] ? AGENT_RANGES[limit][1] : budget[limit]
  return { ...budget, maxSteps: lifted('maxSteps'), maxDurationMs: lifted('maxDurationMs') }
}

/** Whether a task has worked for so long that others of its agent go first. */
export function hasHadItsTurn({ agentId }: Pick<Task, 'agentId'>, activeMs: number): boolean {
  return activeMs >= usualLimits(agentId).maxDurationMs
}
