import { newId } from '@velmora/ground'
import type { ModelUsage } from '../agent/contract.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import { DEFAULT_AGENT_ID } from '../types/agent.ts'

interface Occasion {
  readonly purpose: string
  readonly at: string
  /** Whose daily budget pays for it. Every step counts toward the one over all. */
  readonly agentId?: string
}

/** Writes down what a model step cost that belongs to no task. */
export function bookModelStep(
  store: Pick<SqliteStore, 'addUsage'>,
  { costUsd, model }: Pick<ModelUsage, 'costUsd' | 'model'>,
  { purpose, at, agentId = DEFAULT_AGENT_ID }: Occasion,
): void {
  if (costUsd <= 0) return
  store.addUsage({
    id: newId('use'),
    at,
    taskId: null,
    agentId,
    category: 'model',
    amountUsd: costUsd,
    detail: { purpose, model },
  })
}
