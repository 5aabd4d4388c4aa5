import type { RestartPolicy } from './spec.ts'

const FIRST_DELAY_MS = 500

/** Lets a server that exits by itself start again a few times in a while, each time after a longer pause. */
export class RestartBudget {
  readonly #policy: RestartPolicy
  /** In milliseconds; a success doesn't forget them. */
  #restarts: readonly number[] = []

  constructor(policy: RestartPolicy = { maxRestarts: 3, windowMs: 300_000 }) {
    this.#policy = policy
  }

  /** How long the next restart must wait; nothing when there have been too many. */
  next(now: number): number | undefined {
    const { maxRestarts, windowMs } = this.#policy
    this.#restarts = this.#restarts.filter(time => now - time < windowMs)
    if (this.#restarts.length >= maxRestarts) return undefined
    this.#restarts = [...this.#restarts, now]
    return FIRST_DELAY_MS * 2 ** (this.#restarts.length - 1)
  }

  /** "3 times within 5 minutes" */
  get spent(): string {
    return `${this.#restarts.length} times within ${Math.round(this.#policy.windowMs / 60_000)} minutes`
  }
}
