/** Counts what happens close together: after a quiet time, it begins anew. */
export class CloseTogether {
  readonly #quietMs: number
  #moments: readonly number[] = []

  constructor(quietMs: number) {
    this.#quietMs = quietMs
  }

  /** Counts one more, and gives how many there are with it. */
  count(): number {
    const now = Date.now()
    this.#moments = [...this.#moments.filter(moment => now - moment < this.#quietMs), now]
    return this.#moments.length
  }
}
