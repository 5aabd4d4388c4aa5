import type { Leaving } from '../types/action.ts'
import { isOneSite } from './isOneSite.ts'

/** What the user has let go in a conversation, and what they have kept back. */
export class Decisions {
  readonly #agreed: Leaving[] = []
  #refused: readonly Leaving[] = []

  /** Who lets something go to somebody lets go all of it, but numbers of cards and accounts only after reading of them. */
  agree(leaves: Leaving): void {
    if (!this.isAgreed(leaves)) this.#agreed.push(leaves)
  }

  refuse(leaves: Leaving): void {
    this.#refused = [...this.#refused, leaves]
  }

  /** They have said something since, and may want it now. */
  forgetRefused(): void {
    this.#refused = []
  }

  isAgreed(leaves: Leaving): boolean {
    return this.#agreed.some(
      each => isOnePair(each, leaves) && (leaves.money !== 'goes' || each.money === 'goes'),
    )
  }

  /** Who keeps back a card's number may let go the rest. */
  isRefused(leaves: Leaving): boolean {
    return this.#refused.some(
      each => isOnePair(each, leaves) && (each.money !== 'goes' || leaves.money === 'goes'),
    )
  }
}

function isOnePair(a: Leaving, b: Leaving): boolean {
  return a.from === b.from && isOneSite(a.to, b.to)
}
