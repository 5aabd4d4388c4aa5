import type { LateDeed } from '@velmora/core/tools'
import type { ConsequenceVerdict } from '../consequence/verdict.ts'
import type { Entry } from './Entry.ts'
import type { SnapshotElement } from './SnapshotElement.ts'

/** What was entered or chosen, and what became of it. */
export interface KnownEntry extends Entry {
  /** The address of its page, which may name what the entry begins like. */
  readonly address?: string | undefined
  /** What stood around its field, from the nearest outward, by reference. */
  readonly around?: readonly string[]
  /** It was chosen among others by a press: "Percentage off". */
  readonly isChoice?: true
  /** It is no text, but a box that was ticked or unticked, and went with what it stood in. */
  readonly box?: SnapshotElement
  /** What its page made of it, as it shows in place of the field: "Holiday Savings" for "Holiday". */
  readonly shownAs?: string
  /** It is for something that there isn't yet: what stood in its field was the page's own proposal. */
  readonly isForNew?: boolean | undefined
  /** "Next" was pressed since, so it belongs to whatever comes after. */
  readonly isPassed?: true
  /** The step that entered it, as a question tells it. */
  readonly step?: ToldStep | undefined
  /** Questions have told it. */
  readonly isShown?: true
  /** What the user said to the last of them. */
  readonly answer?: 'yes' | 'no'
  /** It went out itself, as the user agreed to. */
  readonly isSent?: true
  /** It chose what a list on its page shows. */
  readonly isForView?: true
  /** It went out for a press that only leads on, so that the site knows it. */
  readonly isGiven?: true
  /** Where it would have gone when the user refused it. */
  readonly refusedAt?: string
  /** The form that it stood in has closed after that. Its page may hold on to it, and send it with the next. */
  readonly isClosed?: true
  /** The page shows something else since. It may send it all the same. */
  readonly isLeft?: true
}

/** A step in the words of its question. */
export interface ToldStep extends Omit<LateDeed, 'details'> {
  /** What tells it from others. */
  readonly id: string
  /** What it pressed or filled in. */
  readonly name: string
  /** What it was likely to cause by its own words. */
  readonly announced: ConsequenceVerdict
}

const MAX_REMEMBERED = 200

/**
 * The one list of what was entered on a task's page. The user's questions tell what of it hasn't gone out, and what the page
 * wants to send is judged by it. Nothing is forgotten because something else was settled.
 */
export class Entries {
  #all: readonly KnownEntry[] = []

  get all(): readonly KnownEntry[] {
    return this.#all
  }

  /** What belongs to the page as it is, and hasn't gone out. */
  get waiting(): readonly KnownEntry[] {
    return this.#all.filter(isWaiting)
  }

  add(entries: readonly KnownEntry[]): void {
    this.#all = [...this.#all, ...entries].slice(-MAX_REMEMBERED)
  }

  /** The page has drawn its field anew, which has another reference since. */
  follow(fieldOf: (entry: KnownEntry) => string | undefined): void {
    const moved = new Map(this.waiting.flatMap(entry => [[entry, fieldOf(entry)] as const]))
    if ([...moved.values()].some(Boolean))
      this.#all = this.#all.map(entry => ({ ...entry, ref: moved.get(entry) ?? entry.ref }))
  }

  /** The site gave a form back in which they still stand, and which has to be sent once more. */
  bringBack(fieldOf: (entry: KnownEntry) => string | undefined): void {
    this.#all = this.#all.map(entry => {
      const ref = fieldOf(entry)
      const { isSent: _, answer: __, isLeft: ___, ...waiting } = entry
      return ref ? { ...waiting, ref } : entry
    })
  }

  /** The page shows in place of their fields what it took for them. */
  complete(shownFor: (entry: KnownEntry) => string | undefined): void {
    this.#all = this.#all.map(entry => {
      const shownAs = isWaiting(entry) ? shownFor(entry) : undefined
      return shownAs ? { ...entry, shownAs } : entry
    })
  }

  /** "Next" was pressed. */
  pass(): void {
    this.#change(isWaiting, { isPassed: true })
  }

  /** The page no longer shows them, or something else in their place. */
  leave(isMeant: (entry: KnownEntry) => boolean = () => true): void {
    this.#change(entry => isWaiting(entry) && isMeant(entry), { isLeft: true })
  }

  /** Their page never got them. */
  forget(isMeant: (entry: KnownEntry) => boolean): void {
    this.#all = this.#all.filter(entry => !isMeant(entry))
  }

  /** The user said "no" to sending them there. */
  refuse(refusedAt: string, isMeant: (entry: KnownEntry) => boolean): void {
    this.#change(isMeant, { isShown: true, answer: 'no', refusedAt })
  }

  /** The form that they stood in has closed. */
  close(isMeant: (entry: KnownEntry) => boolean): void {
    this.#change(entry => entry.refusedAt !== undefined && isMeant(entry), { isClosed: true })
  }

  /** The user reads them now. */
  show(isMeant: (entry: KnownEntry) => boolean): void {
    this.#change(isMeant, { isShown: true })
  }

  /** The user has decided about what they read last. */
  answer(answer: 'yes' | 'no', isMeant: (entry: KnownEntry) => boolean): void {
    this.#change(isMeant, { isShown: true, answer })
  }

  noteSent(isMeant: (entry: KnownEntry) => boolean): void {
    this.#change(isMeant, { isSent: true, answer: 'yes' })
  }

  noteGiven(isMeant: (entry: KnownEntry) => boolean): void {
    this.#change(isMeant, { isGiven: true })
  }

  noteView(isMeant: (entry: KnownEntry) => boolean): void {
    this.#change(isMeant, { isForView: true })
  }

  #change(isMeant: (entry: KnownEntry) => boolean, change: Partial<KnownEntry>): void {
    if (!this.#all.some(isMeant)) return
    this.#all = this.#all.map(entry => (isMeant(entry) ? { ...entry, ...change } : entry))
  }
}

function isWaiting({ isSent, isLeft }: KnownEntry): boolean {
  return !isSent && !isLeft
}
