import type { UsageEntry } from '../types/usage.ts'
import { condition, equals, where } from './conditions.ts'
import type { Database } from './Database.ts'
import type { UsageFilter } from './records.ts'

interface Sum {
  readonly filter: UsageFilter
  usd: number
}

/**
 * What was spent, and when. Entries are only ever added, so a sum that was asked for once grows with them: the budget
 * is checked before every model step, however much was spent that day.
 */
export class UsageLedger {
  readonly #db: Database

  constructor(db: Database) {
    this.#db = db
  }

  add(entry: UsageEntry): void {
    this.#db.run(
      `INSERT INTO usage_ledger (id, at, task_id, agent_id, category, amount_usd, detail)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
      entry.id,
      entry.at,
      entry.taskId,
      entry.agentId,
      entry.category,
      entry.amountUsd,
      JSON.stringify(entry.detail),
    )
    for (const sum of this.#sums().values()) if (isCounted(entry, sum.filter)) sum.usd += entry.amountUsd
  }

  /** US dollars. */
  sum(filter: UsageFilter): number {
    this.#db.refresh()
    const { since, agentId, taskId, category } = filter
    const key = `${since} ${agentId} ${taskId} ${category}`
    const known = this.#sums().get(key)
    if (known) return known.usd
    const { sql, values } = where(
      condition('at >= ?', since),
      equals('agent_id', agentId),
      equals('task_id', taskId),
      equals('category', category),
    )
    const row = this.#db.get<{ usd: number }>(
      `SELECT COALESCE(SUM(amount_usd), 0) AS usd FROM usage_ledger ${sql}`,
      ...values,
    )
    const usd = row?.usd ?? 0
    this.#sums().set(key, { filter, usd })
    return usd
  }

  #sums(): Map<string, Sum> {
    const known = this.#db.recall<Map<string, Sum>>('usage', 'sums')
    if (known) return known
    const sums = new Map<string, Sum>()
    this.#db.remember('usage', 'sums', sums, 0)
    return sums
  }
}

function isCounted(entry: UsageEntry, { since, agentId, taskId, category }: UsageFilter): boolean {
  return (
    entry.at >= since &&
    (!agentId || entry.agentId === agentId) &&
    (!taskId || entry.taskId === taskId) &&
    (!category || entry.category === category)
  )
}
