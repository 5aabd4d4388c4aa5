import { DEFAULT_AGENT_ID } from '@velmora/core/types'
import type { TaskView } from '../../src/shared/bridge/index.ts'
import { appStore } from '../store/useAppStore.ts'

/** Starts a task that goes on from another one, with its agent and budget. */
export async function startAfter(
  { autonomy, budget, agentId }: TaskView,
  intent: string,
  successCriteria: readonly string[] = [],
): Promise<TaskView> {
  const created = await velmora.createTask({
    intent,
    successCriteria,
    // Trust was given to one task, not to what comes after it.
    autonomy: autonomy === 'suggest' ? 'suggest' : 'guided',
    budgetUsd: budget.maxCostUsd,
    ...(agentId !== DEFAULT_AGENT_ID && { agentId }),
  })
  appStore.upsertTask(created)
  return created
}
