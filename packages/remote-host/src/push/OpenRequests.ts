import type { Notice } from './notices.ts'

/**
 * What waits for the user's answer, and which devices know of it. It outlives the connections to the relay, so that a
 * device which could not be told is told once it can be.
 */
export class OpenRequests {
  /** By notice, the devices that have it. */
  readonly #told = new Map<Notice, Set<string>>()

  /** The devices that know of the notice; nothing for one that needs no answer. */
  toldOf(notice: Notice): Set<string> | undefined {
    if (notice.kind !== 'approval' && notice.kind !== 'question') return undefined
    const told = this.#told.get(notice) ?? new Set()
    this.#told.set(notice, told)
    return told
  }

  /** Forgets what was answered meanwhile. */
  stillOpen(isOpen: (notice: Notice) => boolean): readonly Notice[] {
    for (const notice of [...this.#told.keys()]) if (!isOpen(notice)) this.#told.delete(notice)
    return [...this.#told.keys()]
  }
}
