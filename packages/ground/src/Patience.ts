import { AwakeClock } from './AwakeClock.ts'

/**
 * How long to wait for something that is looked at every now and then. Time that the computer slept doesn't count,
 * since what is waited for slept as well.
 */
export class Patience {
  readonly #ms: number
  readonly #clock = new AwakeClock()

  constructor(ms: number) {
    this.#ms = ms
  }

  /** To be asked at every look. */
  isOver(): boolean {
    return this.#clock.now() >= this.#ms
  }
}
