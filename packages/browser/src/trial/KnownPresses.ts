import { siteOf } from '../session/addresses.ts'
import type { ToldStep } from '../session/Entries.ts'
import type { Press } from './Press.ts'
import type { SentRequest } from './SentRequest.ts'

export interface KnownPress extends Press {
  /** Its page has given way to another. */
  isOver: boolean
  /** That one is of another site. */
  isElsewhere?: boolean
  /** It followed a link, whose address was asked for: what is sent after that, the page there sends by itself. */
  hasFollowed?: true
  /** What went out that the user had agreed to before. */
  readonly sentAgreed: SentRequest[]
  /** The user has agreed to the first that it sent. Its name no longer tells what else may follow. */
  readonly isSettled?: true
  /** Why something was kept back that the user needn't decide about. */
  problem?: unknown
  endedAt: number
  /** By then, the page has done what it put off. */
  putOffUntil: number
}

/** Where something comes from that is sent. */
export interface Origin {
  /** The page, and those that opened it as a window; empty where nobody knows. */
  readonly pages: readonly string[]
  /** It is sent by a page that has given way to another. */
  readonly isLeaving: boolean
}

/** What a page sends later than this is its own life, unless it has put something off. */
const LATE_MS = 10_000
/** A page that is busy does what it put off a little later. */
const PUT_OFF_MORE_MS = 1_000

/** What was done to a task's pages, for which they may send something. */
export class KnownPresses {
  /** By site the last press, and the last that may do something which no text tells. */
  readonly #latest = new Map<string, KnownPress>()
  readonly #unsure = new Map<string, KnownPress>()
  readonly #byStep = new WeakMap<ToldStep, KnownPress>()
  #last: KnownPress | undefined
  /** What was known of its site before the last press. */
  #before: { readonly site: string; readonly latest?: KnownPress; readonly unsure?: KnownPress } | undefined
  /** The last time that the user said no, and whether anybody has pressed since. */
  #refused: { readonly site: string; readonly at: number; isPressedSince: boolean } | undefined

  get last(): KnownPress | undefined {
    return this.#last
  }

  /** The press before the last on the same site. */
  get before(): KnownPress | undefined {
    return this.#before?.latest
  }

  begin(press: Press): KnownPress {
    const { page, trust, isText, told } = press
    const atWork = { isOver: false, sentAgreed: [], endedAt: Number.POSITIVE_INFINITY, putOffUntil: 0 }
    const known: KnownPress = { ...press, ...atWork }
    const site = page.kind === 'page' ? siteOf(page.url) : undefined
    const [latest, unsure] = [this.#latest.get(site ?? ''), this.#unsure.get(site ?? '')]
    this.#before =
      site === undefined ? undefined : { site, ...(latest && { latest }), ...(unsure && { unsure }) }
    if (page.kind === 'page') this.#latest.set(siteOf(page.url), known)
    if (page.kind === 'page' && trust === 'open' && !isText) this.#unsure.set(siteOf(page.url), known)
    if (told) this.#byStep.set(told, known)
    this.#last = known
    if (this.#refused) this.#refused.isPressedSince = true
    return known
  }

  /** In so many milliseconds, a page does what it put off since the last press. */
  notePutOff(inMs: readonly number[]): void {
    if (!this.#last || inMs.length === 0) return
    this.#last.putOffUntil = Date.now() + Math.max(...inMs) + PUT_OFF_MORE_MS
  }

  /** A page that was pressed has given way to another. */
  noteEnd(url: string, next: string): void {
    for (const presses of [this.#latest, this.#unsure]) {
      const press = presses.get(siteOf(url))
      if (!press) continue
      press.isOver = true
      press.isElsewhere = siteOf(url) !== siteOf(next)
    }
  }

  /** The user has agreed to what was done. */
  settle(): void {
    this.#unsure.clear()
    const endedAt = Date.now()
    for (const [site, press] of this.#latest)
      this.#latest.set(site, { ...press, trust: 'harmless', isSettled: true, endedAt })
  }

  /**
   * The last press has changed nothing: what its page sends later is for the one before, if for any. Gives whether that can't
   * be either.
   */
  noteIdle(): boolean {
    if (!this.#before || this.#last?.isOver) return false
    const { site, latest, unsure } = this.#before
    if (latest) this.#latest.set(site, latest)
    if (unsure) this.#unsure.set(site, unsure)
    else this.#unsure.delete(site)
    return !unsure || !isJustPast(unsure)
  }

  /** What follows belongs to what the user has agreed to since. */
  forgetUnsure(): void {
    this.#unsure.clear()
  }

  /** The user said no to what was sent for a press. */
  noteRefused(press = this.#last): void {
    const site = press?.page.kind === 'page' ? siteOf(press.page.url) : ''
    this.#refused = { site, at: Date.now(), isPressedSince: false }
  }

  /** Whether a page takes the "no" for a failure, and goes on with what else it had to do for the same press. */
  goesOnRefused({ pages }: Origin, isByClock = false): boolean {
    if (!this.#refused || Date.now() - this.#refused.at > LATE_MS) return false
    const { site, isPressedSince } = this.#refused
    return (isByClock || !isPressedSince) && (pages.length === 0 || pages.some(page => siteOf(page) === site))
  }

  forget(): void {
    this.#latest.clear()
    this.#unsure.clear()
    this.#refused = undefined
  }

  /** The press that may have caused something, by the page that it comes from. */
  for(from: Origin): KnownPress | undefined {
    return findIn(this.#latest, from)
  }

  ofStep(known: readonly { readonly step?: ToldStep | undefined }[]): KnownPress | undefined {
    return known.flatMap(({ step }) => (step && this.#byStep.get(step)) ?? [])[0]
  }

  /** Whether something may still be for a press of which nobody knows what it does. */
  isSoon(from: Origin): boolean {
    const press = findIn(this.#unsure, from)
    return press !== undefined && isJustPast(press)
  }
}

/** Whether a page has begun what the user agreed to, and goes on with it: it makes anew what it has just deleted. */
export function goesOn(press: KnownPress, isByClock = false): boolean {
  return (press.isSettled === true || press.sentAgreed.length > 0) && !isByClock && isJustPast(press)
}

/** Whether what a page sends may be what it put off for a press. */
export function isJustPast({ endedAt, putOffUntil }: KnownPress): boolean {
  return Date.now() < Math.max(endedAt + LATE_MS, putOffUntil)
}

function findIn(presses: ReadonlyMap<string, KnownPress>, { pages, isLeaving }: Origin) {
  const own = pages.flatMap(page => presses.get(siteOf(page)) ?? [])
  // Nobody knows where it comes from.
  const possible = pages.length > 0 ? own : [...presses.values()]
  return possible.find(({ isOver }) => !isOver || isLeaving)
}
