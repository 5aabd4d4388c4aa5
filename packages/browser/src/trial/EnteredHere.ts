import type { Entries, KnownEntry } from '../session/Entries.ts'
import { carriedBy, isShort } from './carriedBy.ts'
import { type Habits, placeOf } from './Habits.ts'
import type { SentRequest } from './SentRequest.ts'

/** What of the things that were entered on a page stands in what it sends. */
export class EnteredHere {
  readonly #entries: Entries
  readonly #habits: Habits
  /** By short text where pages sent it before it was entered. */
  readonly #usual = new Map<string, readonly string[]>()

  constructor(entries: Entries, habits: Habits) {
    this.#entries = entries
    this.#habits = habits
  }

  /** To be called before the page gets to see what was entered last. */
  learnUsual(): void {
    for (const entry of this.#entries.all) {
      if (isShort(entry) && !this.#usual.has(entry.value))
        this.#usual.set(entry.value, this.#habits.placesOf(entry))
    }
  }

  in(request: SentRequest): readonly KnownEntry[] {
    const isUsual = ({ value }: KnownEntry) => this.#usual.get(value)?.includes(placeOf(request)) === true
    return carriedBy(request, this.#entries.all).filter(entry => !isUsual(entry))
  }

  /** It went out with the user's "yes". */
  noteSent(request: SentRequest): void {
    const carried = this.in(request)
    if (carried.length > 0) this.#entries.noteSent(entry => carried.includes(entry))
  }
}
