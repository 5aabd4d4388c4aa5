import { limitReached } from '../engine/causeWords.ts'
import type { SqliteStore } from '../store/SqliteStore.ts'
import type { Agent } from '../types/agent.ts'
import type { Task } from '../types/task.ts'
import type { ReachedLimit } from '../types/taskCause.ts'
import { roundUsd } from './pricing.ts'

export const GLOBAL_DAILY_BUDGET_SETTING = 'budget.globalDailyUsd'
export const DEFAULT_GLOBAL_DAILY_USD = 10

export type BudgetResult =
  | { readonly ok: true }
  | {
      readonly ok: false
      readonly scope: 'task' | 'agent_day' | 'global_day'
      readonly reason: string
      readonly reached: ReachedLimit
    }

type Ledger = Pick<SqliteStore, 'sumUsage' | 'getSetting'>

/**
 * Whether the next model step may be taken. A limit is reached at equality. The task's usage must already count
 * what it delegated and the run in progress. Only tasks ask: no budget stops the code assistant or a council,
 * though what they spend on the user's key counts toward the cap over all.
 */
export function checkBudget(
  task: Pick<Task, 'budget' | 'usage'>,
  agent: Pick<Agent, 'id' | 'name' | 'budget'>,
  store: Ledger,
  now: Date,
): BudgetResult {
  const { budget, usage } = task
  if (usage.costUsd >= budget.maxCostUsd) {
    return refuse('task', { limit: 'task_cost', usedUsd: usage.costUsd, ofUsd: budget.maxCostUsd })
  }
  if (usage.modelCalls >= budget.maxSteps) {
    return refuse('task', { limit: 'steps', used: usage.modelCalls, of: budget.maxSteps })
  }
  if (usage.activeMs >= budget.maxDurationMs) {
    const [usedMinutes, ofMinutes] = [minutes(usage.activeMs), minutes(budget.maxDurationMs)]
    return refuse('task', { limit: 'time', usedMinutes, ofMinutes })
  }
  const reached = reachedToday(agent, store, now)
  if (!reached) return { ok: true }
  return refuse(reached.limit === 'agent_day' ? 'agent_day' : 'global_day', reached)
}

/** The budget for the day that is used up, if one is: the agent's, or that of all. */
export function reachedToday(
  { id: agentId, name: agentName, budget }: Pick<Agent, 'id' | 'name' | 'budget'>,
  store: Ledger,
  now: Date,
): ReachedLimit | undefined {
  const { perDayUsd } = budget
  const agentSpent = spentToday(store, now, agentId)
  if (agentSpent >= perDayUsd)
    return { limit: 'agent_day', usedUsd: agentSpent, ofUsd: perDayUsd, agentId, agentName }
  const cap = globalDailyCap(store)
  const spent = spentToday(store, now)
  return spent >= cap ? { limit: 'all_day', usedUsd: spent, ofUsd: cap } : undefined
}

/** US dollars that one agent, or all of them, spent on models since local midnight. */
export function spentToday(store: Pick<Ledger, 'sumUsage'>, now: Date, agentId?: string): number {
  const since = startOfDay(now).toISOString()
  return roundUsd(store.sumUsage({ since, category: 'model', ...(agentId && { agentId }) }))
}

/** US dollars per day over all agents. */
export function globalDailyCap(store: Pick<Ledger, 'getSetting'>): number {
  const cap = store.getSetting(GLOBAL_DAILY_BUDGET_SETTING)
  return typeof cap === 'number' ? cap : DEFAULT_GLOBAL_DAILY_USD
}

/** Made from calendar parts, since the offset at midnight differs from now's on a day when the clocks change. */
function startOfDay(now: Date): Date {
  return new Date(now.getFullYear(), now.getMonth(), now.getDate())
}

function refuse(scope: 'task' | 'agent_day' | 'global_day', reached: ReachedLimit): BudgetResult {
  return { ok: false, scope, reason: limitReached(reached), reached }
}

function minutes(ms: number): number {
  return Math.round(ms / 60_000)
}
