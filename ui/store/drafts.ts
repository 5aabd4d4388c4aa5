import { useSyncExternalStore } from 'react'
import { BOXES, type Drafts } from '../../src/shared/bridge/index.ts'
import { inPlaceOf } from './inPlaceOf.ts'

/** So that no more than a second's typing can be lost, the way to the disk included. */
const HAND_OVER_MS = 500

/** What the user has begun to write in this page. The application keeps it too, for the next one. */
class DraftStore {
  readonly #drafts = new Map<string, unknown>()
  readonly #listeners = new Set<() => void>()
  /** The places of which the application doesn't know the latest, each with what gives it. */
  readonly #untold = new Map<string, () => unknown>()
  #timer: ReturnType<typeof setTimeout> | undefined

  readonly subscribe = (listener: () => void): (() => void) => {
    this.#listeners.add(listener)
    return () => this.#listeners.delete(listener)
  }

  /** What earlier pages have left. */
  restore(drafts: Drafts): void {
    for (const [place, draft] of Object.entries(drafts)) this.#drafts.set(place, draft)
  }

  /** What the application could only give now. It comes back another time if the user is writing there. */
  takeUp(place: string, draft: unknown): void {
    if (this.#drafts.has(place) || !place.startsWith(BOXES)) return
    this.set(place, draft)
    this.handOver()
  }

  get(place: string): unknown {
    return this.#drafts.get(place)
  }

  /** The rest of the first place's name that starts so and holds something. */
  findIn(start: string): string | undefined {
    for (const place of this.#drafts.keys())
      if (place.startsWith(BOXES + start)) return place.slice(BOXES.length + start.length)
    return undefined
  }

  /** Nothing ends what was begun there. A secret stays in this page. */
  set(place: string, draft: unknown, isSecret = false): void {
    if (draft === undefined) this.#drafts.delete(place)
    else this.#drafts.set(place, draft)
    this.follow(place, () => (isSecret ? null : (draft ?? null)))
    // What was sent must not come back and be sent again, even if everything ends right now.
    if (draft === undefined) this.handOver()
    for (const listener of this.#listeners) listener()
  }

  /** For what would take too long to be read at each key, and stays out of this store: `read` gives it when it's time. */
  follow(place: string, read: () => unknown): void {
    this.#untold.set(place, read)
    this.#timer ??= setTimeout(this.handOver, HAND_OVER_MS)
  }

  /** Also called when the page is about to end. */
  readonly handOver = (): void => {
    clearTimeout(this.#timer)
    this.#timer = undefined
    // The application says itself when it can't keep something.
    for (const [place, read] of this.#untold) velmora.keepDraft(place, read()).catch(() => {})
    this.#untold.clear()
  }
}

export const drafts = new DraftStore()

/**
 * State that outlives its component, the page and the program, for whatever the user writes. It begins with `initial`;
 * writing that again ends it, as sending, saving and throwing away have to. `latest` is for what was begun a while ago.
 * The fields of it carry `data-kept`. What could be a secret ends with the page.
 */
export function useDraft<T>(
  place: string,
  initial: T,
  isSecret = false,
): readonly [draft: T, write: (draft: T) => void, latest: () => T] {
  const name = BOXES + place
  const read = () => drafts.get(name)
  const known = (held: unknown) => inPlaceOf(initial, held) ?? initial
  const draft = known(useSyncExternalStore(drafts.subscribe, read))
  const write = (next: T) => drafts.set(name, isSame(next, initial) ? undefined : next, isSecret)
  return [draft, write, () => known(read())]
}

function isSame(one: unknown, other: unknown): boolean {
  return one === other || JSON.stringify(one) === JSON.stringify(other)
}
