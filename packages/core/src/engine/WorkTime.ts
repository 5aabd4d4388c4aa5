import type { AwakeClock } from '@velmora/ground'

/** How long a run has worked. What its agent only waited for is left out. */
export class WorkTime {
  readonly #clock: AwakeClock
  #since: number

  constructor(clock: AwakeClock) {
    this.#clock = clock
    this.#since = clock.now()
  }

  get ms(): number {
    return this.#clock.now() - this.#since
  }

  async without<T>(wait: Promise<T>): Promise<T> {
    const begun = this.#clock.now()
    try {
      return await wait
    } finally {
      this.#since += this.#clock.now() - begun
    }
  }
}
