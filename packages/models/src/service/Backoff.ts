import { CloseTogether } from '../server/CloseTogether.ts'

interface Options {
  readonly firstMs: number
  readonly longestMs: number
}

/** Spaces out attempts: each that follows soon after another waits twice as long, up to a limit. */
export class Backoff {
  readonly #options: Options
  readonly #attempts: CloseTogether
  #lastAt = Number.NEGATIVE_INFINITY
  #waitMs = 0

  constructor(options: Options) {
    this.#options = options
    this.#attempts = new CloseTogether(4 * options.longestMs)
  }

  /** To be called after an attempt. */
  extend(): void {
    const { firstMs, longestMs } = this.#options
    this.#lastAt = Date.now()
    this.#waitMs = Math.min(firstMs * 2 ** (this.#attempts.count() - 1), longestMs)
  }

  /** Whether it is time for the next one; `asked` makes the first wait enough. */
  isOver({ asked = false } = {}): boolean {
    const wait = asked ? Math.min(this.#waitMs, this.#options.firstMs) : this.#waitMs
    return Math.abs(Date.now() - this.#lastAt) >= wait
  }
}
