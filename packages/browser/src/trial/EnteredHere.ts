import type { Entries, KnownEntry } from '../session/Entries.ts'
import { carriedBy, holdsWords, isShort, namesEntry } from './carriedBy.ts'
import { type Habits, placeOf } from './Habits.ts'
import type { JudgedRequest, SentRequest } from './SentRequest.ts'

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
    const isUsual = (entry: KnownEntry) =>
      this.#usual.get(entry.value)?.includes(placeOf(request)) === true && !namesEntry(request, entry)
    const carried = carriedBy(request, this.#entries.all).filter(entry => !isUsual(entry))
    // What was refused may have been entered anew since, and agreed to.
    const latest = [...new Map(carried.map(entry => [`${entry.label}\n${entry.value}`, entry])).values()]
    return latest.filter(entry => !this.#isMoved(entry, latest))
  }

  /**
   * What a press sends of it while it is at work. Of what no longer stands in its field, a number or the begin of a path may also
   * stand there by chance: as that of a row, or among all the settings that a page saves with each step. The rest of what the user
   * has agreed to isn't kept back for anything left that they haven't refused, such as a filter: a half may be lost.
   */
  atWork(request: SentRequest, isRest = false): readonly KnownEntry[] {
    const isMeant = (entry: KnownEntry) => (!isRest || entry.answer === 'no') && holdsWhole(request, entry)
    const isByChance = (entry: KnownEntry) => entry.isLeft && isUnsettled(entry) && !isMeant(entry)
    return this.in(request).filter(entry => !isByChance(entry))
  }

  /** It went out with the user's "yes". */
  noteSent(request: SentRequest): void {
    const sent = this.#among(this.atWork(request))
    this.#entries.noteSent(sent)
    // What a page has saved without, where it would have gone before, it no longer has.
    const isOver = ({ isClosed, refusedAt }: KnownEntry) =>
      isClosed === true && refusedAt === placeOf(request)
    if (!request.rest) this.#entries.leave(entry => isOver(entry) && !sent(entry))
  }

  /** It went out for a press that only leads on, such as "Next" or "Apply". From then on, the site knows it. */
  noteGiven(request: SentRequest): void {
    this.#entries.noteGiven(this.#among(this.in(request)))
  }

  noteRefused(refused: readonly JudgedRequest[]): void {
    for (const { request, step } of refused) {
      const carried = this.in(request)
      // A sum may go out in cents.
      const isOwn = (entry: KnownEntry) => step !== undefined && entry.step === step
      this.#entries.refuse(
        placeOf(request),
        entry => isUnsettled(entry) && (carried.includes(entry) || isOwn(entry)),
      )
    }
  }

  /** Whether something else stands in its field since, and holds it, or the same stands in another one, where it belonged. */
  #isMoved(entry: KnownEntry, carried: readonly KnownEntry[]): boolean {
    const { all } = this.#entries
    const since = all.slice(all.indexOf(entry) + 1)
    const isElse = ({ ref, value }: KnownEntry) => ref === entry.ref && value !== entry.value
    const holdsIt = (other: KnownEntry) =>
      isElse(other)
        ? other.value.includes(entry.value)
        : other.ref !== entry.ref && other.value === entry.value
    return since.some(isElse) && since.some(other => holdsIt(other) && carried.includes(other))
  }

  #among(entries: readonly KnownEntry[]): (entry: KnownEntry) => boolean {
    return entry => entries.includes(entry)
  }
}

/** Whether a request holds an entry as such, and not by chance: a number under the name of its field, or all words of a text. */
export function holdsWhole(request: SentRequest, entry: KnownEntry): boolean {
  return isShort(entry) ? namesEntry(request, entry) : holdsWords(request, entry.value)
}

/** Nobody has agreed to send it. */
export function isUnsettled({ answer, isSent, isGiven }: KnownEntry): boolean {
  return answer !== 'yes' && !isSent && !isGiven
}
