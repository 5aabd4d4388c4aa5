import { Habits, placeOf } from './Habits.ts'
import { isMadeUp, isSameRequest } from './isSameRequest.ts'
import { isTriedAgain } from './isTriedAgain.ts'
import { RefusedBefore } from './RefusedBefore.ts'
import type { JudgedRequest, SentRequest } from './SentRequest.ts'

/** What was pressed since, if a timer of the page doesn't send something for what was pressed before. */
interface LastPress {
  readonly step: string | undefined
  readonly at: number
  readonly isByClock?: boolean | undefined
  /** It is at work, and isn't known to be harmless. */
  readonly mayAct?: boolean
}

interface Refused extends Pick<JudgedRequest, 'isForEntry'> {
  /** As the page last tried it. */
  request: SentRequest
  /** The places in it where the page puts a number of its own at each try. */
  readonly numbered: Set<number>
  readonly step: string | undefined
  readonly since: number
  /** When the page last tried it again by itself. */
  triedAt: number
  /** Since then, it has gone out with a "yes". What the page still tries is the one that was refused. */
  goneAt?: number
}

const MAX_REMEMBERED = 200
/** Within this time, a page that tries something again does so once more. */
const TRIED_AGAIN_MS = 40_000

/** What the user refused. Pages try it again by themselves, also after they were opened anew. */
export class Refusals {
  #refused: readonly Refused[] = []
  readonly #before: RefusedBefore
  readonly #habits: Habits

  constructor(before = new RefusedBefore(), habits = new Habits()) {
    this.#before = before
    this.#habits = habits
  }

  add(requests: readonly JudgedRequest[], step: string | undefined): void {
    const since = Date.now()
    const isFirst = (each: JudgedRequest, index: number) =>
      !requests.slice(0, index).some(other => isTriedAgain(other, each))
    const refused = requests.filter(isFirst).map(first => {
      const { request, isForEntry = false } = first
      const known: Refused = { request, isForEntry, numbered: new Set(), step, since, triedAt: 0 }
      for (const each of requests) if (isTriedAgain(first, each)) follow(known, each.request)
      return known
    })
    this.#refused = [...refused, ...this.#refused].slice(0, MAX_REMEMBERED)
  }

  /** The user said no to them, which lasts longer than Velmora runs. */
  addForGood(requests: readonly JudgedRequest[], step: string | undefined): void {
    this.add(requests, step)
    this.noteUnanswered(requests)
  }

  /** The user may still agree to them, but until then, their page isn't to send them by itself. */
  noteUnanswered(requests: readonly JudgedRequest[]): void {
    this.#before.add(
      requests.map(({ request }) => request),
      request => this.#habits.isFreeOfOthers(request),
    )
  }

  /** With a "yes", they went out in place of their page, which may try them again by itself. */
  addGone(requests: readonly JudgedRequest[], step: string | undefined): void {
    this.add(requests, step)
    for (const { request } of requests)
      for (const each of this.#of(request)) {
        each.goneAt = Date.now()
        each.triedAt = Date.now()
      }
  }

  has(request: SentRequest): boolean {
    const known = this.#of(request)
    return known.length > 0 ? known.some(({ goneAt }) => goneAt === undefined) : this.#before.has(request)
  }

  /** Whether it went out with a "yes", though its page may not know of that. */
  hasGone(request: SentRequest): boolean {
    return this.#of(request).some(({ goneAt }) => goneAt !== undefined)
  }

  /**
   * Whether it is the same but for numbers, so that nobody knows whether the page tries it again or means another thing. Who has
   * agreed to the same step since means that.
   */
  hasLike(request: SentRequest, agreedStep?: string): boolean {
    return this.#refused.some(
      ({ goneAt, step, request: refused }) =>
        goneAt === undefined &&
        (step === undefined || step !== agreedStep) &&
        isSameRequest(refused, request, isMadeUp),
    )
  }

  /** Whether the page tries something again that nobody has pressed for since. */
  holdsBack(request: SentRequest, last: LastPress): boolean {
    // Then, its numbers are the page's own.
    for (const each of this.#refused) if (last.at < each.since || last.isByClock) follow(each, request)
    const refused = this.#of(request)
    // Not every press means what a page tries again by itself.
    const isPressedFor = ({ step, since, triedAt, goneAt = since }: Refused) =>
      !last.isByClock && last.at >= goneAt && (step === last.step || Date.now() - triedAt > TRIED_AGAIN_MS)
    // Another button may do once more what went out, and mustn't be pressed in vain.
    const isOther = ({ step, goneAt }: Refused) =>
      !last.isByClock && last.mayAct === true && goneAt !== undefined && step !== last.step
    if (refused.length === 0 || refused.some(each => isPressedFor(each) || isOther(each))) return false
    for (const each of refused) {
      each.request = request
      each.triedAt = Date.now()
    }
    return true
  }

  /** Who is asked about the same step once more, and agrees, means what they refused before. */
  settle(request: SentRequest, step: string | undefined): void {
    this.#before.forget(request)
    const refused = this.#of(request)
    if (!refused.some(each => each.step === step)) return
    for (const each of refused) each.goneAt = Date.now()
    const isTried = ({ triedAt }: Refused) => Date.now() - triedAt < TRIED_AGAIN_MS
    this.#refused = this.#refused.filter(each => !refused.includes(each) || isTried(each))
  }

  /** The user has agreed to the very same since. */
  forget(requests: readonly SentRequest[]): void {
    for (const request of requests) this.#before.forget(request)
    const refused = requests.flatMap(request => this.#of(request))
    this.#refused = this.#refused.filter(each => !refused.includes(each))
  }

  get places(): readonly string[] {
    return [...new Set(this.#refused.map(({ request }) => placeOf(request)))]
  }

  stepsOf(requests: readonly SentRequest[]): readonly string[] {
    return requests.flatMap(request => this.#of(request).flatMap(({ step }) => step ?? []))
  }

  /** The user has agreed since to all that was entered there. */
  forgetEntered(request: SentRequest): void {
    const refused = this.#of(request)
    this.#refused = this.#refused.filter(each => !each.isForEntry || !refused.includes(each))
  }

  #of(request: SentRequest): readonly Refused[] {
    return this.#refused.filter(each =>
      isSameRequest(each.request, request, (_, __, place) => each.numbered.has(place)),
    )
  }
}

/** Learns from another try which numbers are the page's own. */
function follow(refused: Refused, request: SentRequest): void {
  const numbered: number[] = []
  const isNumbered = (before: string, now: string, place: number) =>
    isMadeUp(before, now) && numbered.push(place) > 0
  if (!isSameRequest(refused.request, request, isNumbered)) return
  for (const place of numbered) refused.numbered.add(place)
  refused.request = request
}
