interface Waits {
  readonly firstMs: number
  readonly longestMs: number
}

/** Tries again what may come right by itself, each time after twice the wait. The waits keep no process alive. */
export class Retries {
  readonly #attempt: () => void
  readonly #waits: Waits
  #waitMs = 0
  #workedAt: number | undefined
  #timer: NodeJS.Timeout | undefined

  constructor(attempt: () => void, waits: Waits) {
    this.#attempt = attempt
    this.#waits = waits
  }

  /** To be called after each failure, also of somebody else's attempt. */
  fail(): void {
    if (this.#timer) return
    const { firstMs, longestMs } = this.#waits
    // What worked for a moment only hasn't come right yet.
    const hasLasted = this.#workedAt !== undefined && performance.now() - this.#workedAt > this.#waitMs
    this.#waitMs = hasLasted || this.#waitMs === 0 ? firstMs : Math.min(2 * this.#waitMs, longestMs)
    this.#workedAt = undefined
    this.#timer = setTimeout(() => {
      this.#timer = undefined
      this.#attempt()
    }, this.#waitMs).unref()
  }

  succeed(): void {
    this.stop()
    this.#workedAt ??= performance.now()
  }

  /** Something has changed that may have been in the way: what waits is tried at once, and then as from the beginning. */
  now(): void {
    if (!this.#timer) return
    this.stop()
    this.#waitMs = 0
    this.#attempt()
  }

  stop(): void {
    clearTimeout(this.#timer)
    this.#timer = undefined
  }
}
