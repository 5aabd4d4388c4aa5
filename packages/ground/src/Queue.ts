/** Runs steps one after another, in the order in which they came. One that fails holds up none of the others. */
export class Queue {
  #last: Promise<unknown> = Promise.resolve()

  /** Gives what the step gives, or fails as it does. */
  run<T>(step: () => Promise<T>): Promise<T> {
    const done = this.#last.then(step, step)
    this.#last = done
    return done
  }
}
