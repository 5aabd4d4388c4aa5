/** Longer than anybody leaves between two looks, unless the computer slept. */
const LONGEST_PAUSE_MS = 5_000

/**
 * How long to wait for something that is looked at every now and then. Time that the computer slept doesn't count,
 * since what is waited for slept as well.
 */
export class Patience {
  #leftMs: number
  #lookedAt = performance.now()

  constructor(ms: number) {
    this.#leftMs = ms
  }

  /** To be asked at every look. */
  isOver(): boolean {
    const now = performance.now()
    this.#leftMs -= Math.min(now - this.#lookedAt, LONGEST_PAUSE_MS)
    this.#lookedAt = now
    return this.#leftMs <= 0
  }
}
