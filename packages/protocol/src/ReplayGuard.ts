interface ReplayOptions {
  /** How far behind the newest counter a skipped one may still arrive. */
  readonly windowSize?: number
  readonly maxSkewMs?: number
  readonly nonceTtlMs?: number
  /** When the device opened the session, on its own clock: what it numbered before has another session's numbers. */
  readonly openedAt?: number
}

export type ReplayCheck = { readonly ok: true } | { readonly ok: false; readonly reason: string }

/** Lets each command of one session through once, and only while it is fresh. */
export class ReplayGuard {
  readonly #windowSize: number
  readonly #maxSkewMs: number
  readonly #nonceTtlMs: number
  readonly #openedAt: number
  readonly #now: () => number
  #highest = -1
  /** Counters below the highest that have not arrived yet, and still may. */
  #pending = new Set<number>()
  /** When each nonce was accepted, the oldest first. */
  readonly #nonces = new Map<string, number>()

  constructor(options: ReplayOptions = {}, now: () => number = Date.now) {
    this.#windowSize = options.windowSize ?? 64
    this.#maxSkewMs = options.maxSkewMs ?? 120_000
    this.#nonceTtlMs = options.nonceTtlMs ?? 300_000
    this.#openedAt = options.openedAt ?? Number.NEGATIVE_INFINITY
    this.#now = now
  }

  /** A command that passes is remembered, so ask once for each. */
  check(counter: unknown, nonce: unknown, issuedAt: unknown): ReplayCheck {
    const now = this.#now()
    if (typeof counter !== 'number' || !Number.isSafeInteger(counter) || counter < 0)
      return refused('invalid counter')
    if (typeof nonce !== 'string' || nonce.length < 8) return refused('invalid nonce')
    if (typeof issuedAt !== 'number' || !Number.isFinite(issuedAt)) return refused('invalid timestamp')
    if (now - issuedAt > this.#maxSkewMs) return refused('command is too old')
    if (issuedAt - now > this.#maxSkewMs) return refused('command is from the future (clock skew)')
    this.#forgetNonces(now)
    if (this.#nonces.has(nonce)) return refused('duplicate command (nonce seen)')
    const problem = issuedAt < this.#openedAt ? undefined : this.#count(counter)
    if (problem) return refused(problem)
    this.#nonces.set(nonce, now)
    return { ok: true }
  }

  /** Why the number is none that this session waits for. */
  #count(counter: number): string | undefined {
    if (counter > this.#highest) {
      this.#advance(counter)
      return undefined
    }
    if (this.#highest - counter > this.#windowSize) return 'counter too old'
    return this.#pending.delete(counter) ? undefined : 'duplicate command (counter seen)'
  }

  #advance(counter: number): void {
    const skipped = Math.min(this.#windowSize, counter - this.#highest - 1)
    const pending = [...this.#pending].filter(each => counter - each <= this.#windowSize)
    for (let distance = 1; distance <= skipped; distance++) pending.push(counter - distance)
    this.#pending = new Set(pending)
    this.#highest = counter
  }

  #forgetNonces(now: number): void {
    for (const [nonce, acceptedAt] of this.#nonces)
      if (now - acceptedAt > this.#nonceTtlMs) this.#nonces.delete(nonce)
  }
}

function refused(reason: string): ReplayCheck {
  return { ok: false, reason }
}
