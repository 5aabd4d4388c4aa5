import type { AppEvent } from '../../src/shared/bridge/index.ts'
import { thrownMessage } from '../text/index.ts'

export interface Reading<T> {
  /** The last answer; null until there is one. A failed read keeps it. */
  readonly value: T | null
  /** Why the last read failed. */
  readonly error: string | null
}

export interface ReloadRules {
  /** Picks the events after which the value has to be read again. */
  readonly on?: (event: AppEvent) => boolean
  /** Collects a burst of such events: one read, this long after the first. */
  readonly delayMs?: number
  /** For what also changes without an event. */
  readonly everyMs?: number
}

export interface EventSource {
  onAppEvent(listener: (event: AppEvent) => void): () => void
}

/** Reads something whenever it may have changed. An answer that a newer one has overtaken is dropped. */
export class Reloader<T> {
  readonly #read: () => Promise<T>
  readonly #show: (reading: Reading<T>) => void
  readonly #rules: ReloadRules
  #reading: Reading<T> = { value: null, error: null }
  #asked = 0
  #shown = 0
  #pending: ReturnType<typeof setTimeout> | undefined

  constructor(read: () => Promise<T>, show: (reading: Reading<T>) => void, rules: ReloadRules = {}) {
    this.#read = read
    this.#show = show
    this.#rules = rules
  }

  /** Reads at once and from now on; the returned function ends it. */
  follow(events: EventSource): () => void {
    const { on, everyMs } = this.#rules
    const off = on && events.onAppEvent(event => on(event) && this.#soon())
    const timer = everyMs && setInterval(this.reload, everyMs)
    this.reload()
    return () => {
      off?.()
      clearInterval(timer)
      clearTimeout(this.#pending)
      this.#shown = Number.POSITIVE_INFINITY
    }
  }

  readonly reload = async (): Promise<void> => {
    const turn = ++this.#asked
    try {
      this.#update(turn, { value: await this.#read(), error: null })
    } catch (thrown) {
      this.#update(turn, { value: this.#reading.value, error: thrownMessage(thrown) })
    }
  }

  /** Shows what a change has answered; reads that began before it count no more. */
  readonly take = (value: T): void => {
    this.#update(++this.#asked, { value, error: null })
  }

  #soon(): void {
    const { delayMs } = this.#rules
    if (!delayMs) {
      this.reload()
      return
    }
    this.#pending ??= setTimeout(() => {
      this.#pending = undefined
      this.reload()
    }, delayMs)
  }

  #update(turn: number, reading: Reading<T>): void {
    if (turn < this.#shown) return
    this.#shown = turn
    this.#reading = reading
    this.#show(reading)
  }
}
