/** Longer than anybody leaves between two looks, unless the computer slept. */
const LONGEST_PAUSE_MS = 10_000

/** Milliseconds that the computer was awake: on some systems, `performance` goes on while it sleeps. */
export class AwakeClock {
  #passed = 0
  #lookedAt = performance.now()

  /** To be asked every few seconds: more than that is taken for sleep. */
  now(): number {
    const now = performance.now()
    this.#passed += Math.min(now - this.#lookedAt, LONGEST_PAUSE_MS)
    this.#lookedAt = now
    return this.#passed
  }
}
