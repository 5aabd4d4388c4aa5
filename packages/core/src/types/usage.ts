import type { JsonRecord } from '@velmora/ground/json'

/** One row of the usage ledger. Daily budgets are sums over it. */
export interface UsageEntry {
  readonly id: string
  readonly at: string
  /** Null for model use outside tasks. */
  readonly taskId: string | null
  readonly agentId: string
  readonly category: string
  readonly amountUsd: number
  readonly detail: JsonRecord
}
