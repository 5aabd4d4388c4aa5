import { newId } from '@velmora/ground'
import type { ModelUsage } from '../agent/contract.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import { DEFAULT_AGENT_ID } from '../types/agent.ts'

/** Writes down what a model step cost that belongs to no task. The built-in operator's daily budget pays for it. */
export function bookModelStep(
  store: Pick<SqliteStore, 'addUsage'>,
  { costUsd, model }: ModelUsage,
  { purpose, at }: { readonly purpose: string; readonly at: string },
): void {
  if (costUsd <= 0) return
  store.addUsage({
    id: newId('use'),
    at,
    taskId: null,
    agentId: DEFAULT_AGENT_ID,
    category: 'model',
    amountUsd: costUsd,
    detail: { purpose, model },
  })
}
