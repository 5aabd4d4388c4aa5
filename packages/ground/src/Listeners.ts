/**
 * The followers of something, in the order in which they came. One listener counts once, and one that fails
 * keeps nobody else from hearing.
 */
export class Listeners<Notice extends readonly unknown[]> {
  readonly #listeners = new Set<(...notice: Notice) => void>()

  /** Gives the function that removes the listener again. */
  add(listener: (...notice: Notice) => void): () => void {
    this.#listeners.add(listener)
    let added = true
    return () => {
      if (added) this.#listeners.delete(listener)
      added = false
    }
  }

  /**
   * Every listener has heard the notice when this returns. The set is walked live on purpose: a listener added
   * meanwhile still hears it, one removed before its turn does not.
   */
  notify(...notice: Notice): void {
    for (const listener of this.#listeners) {
      try {
        listener(...notice)
      } catch {
        // A follower's own fault must not stop the work that it follows.
      }
    }
  }
}
