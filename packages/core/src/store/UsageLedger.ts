import type { UsageEntry } from '../types/usage.ts'
import { condition, equals, where } from './conditions.ts'
import type { Database } from './Database.ts'
import type { UsageFilter } from './records.ts'

/** A sum over the ledger's rows up to the last one that there was. */
interface Known {
  readonly usd: number
  readonly lastRow: number
}

/**
 * What was spent, and when. Entries are only ever added, so a sum that was asked for lately is continued with what
 * is new: the budget is checked before every model step, however much was spent that day.
 */
export class UsageLedger {
  readonly #db: Database

  constructor(db: Database) {
    this.#db = db
  }

  add({ id, at, taskId, agentId, category, amountUsd, detail }: UsageEntry): void {
    this.#db.run(
      `INSERT INTO usage_ledger (id, at, task_id, agent_id, category, amount_usd, detail)
       VALUES (?, ?, ?, ?, ?, ?, ?)`,
      id,
      at,
      taskId,
      agentId,
      category,
      amountUsd,
      JSON.stringify(detail),
    )
  }

  /** US dollars. */
  sum({ since, agentId, taskId, category }: UsageFilter): number {
    this.#db.refresh()
    const key = `usage/${JSON.stringify([since, agentId, taskId, category])}`
    const known = this.#db.recall<Known>(key)
    const { sql, values } = where(
      // The plus has SQLite walk the new rows alone instead of all since that time.
      known ? condition('rowid > ? AND +at >= ?', known.lastRow, since) : condition('at >= ?', since),
      equals('agent_id', agentId),
      equals('task_id', taskId),
      equals('category', category),
    )
    const added = this.#db.get<Known>(
      `SELECT COALESCE(SUM(amount_usd), 0) AS usd, (SELECT COALESCE(MAX(rowid), 0) FROM usage_ledger) AS lastRow
       FROM usage_ledger ${sql}`,
      ...values,
    )
    if (!added) return 0
    const usd = (known?.usd ?? 0) + added.usd
    this.#db.remember(key, { usd, lastRow: added.lastRow }, key.length)
    return usd
  }
}
