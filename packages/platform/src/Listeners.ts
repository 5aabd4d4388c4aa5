import type { Cancellable, Off } from './platform.ts'

/** Who listens to which event; `Events` gives the value of each. */
export class Listeners<Events> {
  readonly #listeners = new Map<keyof Events, Set<(value: never) => void>>()

  on<E extends keyof Events>(event: E, listener: (value: Events[E]) => void): Off {
    // Two equal subscriptions are two.
    const own = (value: Events[E]): void => listener(value)
    const others = this.#listeners.get(event) ?? new Set()
    this.#listeners.set(event, others.add(own))
    return () => others.delete(own)
  }

  emit<E extends keyof Events>(event: E, value: Events[E]): void {
    for (const listener of [...(this.#listeners.get(event) ?? [])]) listener(value as never)
  }
}

/** Whether somebody who is told of a request cancels it. */
export function isCancelled(tell: (request: Cancellable) => void): boolean {
  let cancelled = false
  tell({
    cancel() {
      cancelled = true
    },
  })
  return cancelled
}
