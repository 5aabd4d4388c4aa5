import type { Off } from './platform.ts'

/** Who listens to which event; `Events` gives the value of each. */
export class EventListeners<Events> {
  readonly #listeners: { [E in keyof Events]?: Set<(value: Events[E]) => void> } = {}

  on<E extends keyof Events>(event: E, listener: (value: Events[E]) => void): Off {
    // Two equal subscriptions are two.
    const own = (value: Events[E]): void => listener(value)
    const listeners = this.#listeners[event] ?? new Set()
    this.#listeners[event] = listeners.add(own)
    return () => listeners.delete(own)
  }

  emit<E extends keyof Events>(event: E, value: Events[E]): void {
    for (const listener of [...(this.#listeners[event] ?? [])]) listener(value)
  }
}
