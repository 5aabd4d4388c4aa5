import type { SqliteStore } from '@velmora/core'
import { isRecord, parseJson } from '@velmora/ground'
import type { CommandResult, SignedCommand } from '@velmora/protocol'

/** How long an order may be on its way at most, by far: the newest are kept longer. */
const FRESH_MS = 600_000
const MOST_OLDER = 200

type OrderStore = Pick<SqliteStore, 'deviceOrder' | 'keepDeviceOrder'>

/** What a device got for an order that it gave before. */
type Earlier =
  | { readonly kind: 'answered'; readonly result: CommandResult | Promise<CommandResult> }
  /** It only looks, and what it saw was not kept. */
  | { readonly kind: 'look' }
  | { readonly kind: 'other order' }

/**
 * What devices ordered and were answered, also before a restart. A device that lost the answer with the line gives the
 * same order again, and must get the answer, not a second task.
 */
export class AnsweredOrders {
  readonly #store: OrderStore
  readonly #now: () => number
  /** What is still being carried out, by its signature. */
  readonly #underWay = new Map<string, Promise<CommandResult>>()

  constructor(store: OrderStore, now: () => number) {
    this.#store = store
    this.#now = now
  }

  earlier(order: SignedCommand): Earlier | undefined {
    const running = this.#underWay.get(order.sig)
    if (running) return { kind: 'answered', result: running }
    const known = this.#store.deviceOrder(order.deviceId, String(order.nonce))
    if (!known) return undefined
    if (known.signature !== order.sig) return { kind: 'other order' }
    const result = parseJson(known.answer)
    return isResult(result) ? { kind: 'answered', result } : { kind: 'look' }
  }

  /** Without a result, the order is carried out again when it comes again. */
  keep(order: SignedCommand, result?: CommandResult): void {
    const now = this.#now()
    const kept = {
      deviceId: order.deviceId,
      nonce: String(order.nonce),
      at: new Date(now).toISOString(),
      signature: order.sig,
      answer: JSON.stringify(result ?? null),
    }
    this.#store.keepDeviceOrder(kept, { since: new Date(now - FRESH_MS).toISOString(), older: MOST_OLDER })
  }

  /** Whoever repeats the order meanwhile waits for the same answer. */
  follow(order: SignedCommand, result: Promise<CommandResult>): void {
    this.#underWay.set(order.sig, result)
    void result.finally(() => this.#underWay.delete(order.sig))
  }
}

function isResult(value: unknown): value is CommandResult {
  return isRecord(value) && typeof value.ok === 'boolean'
}
