import { Deferred } from '@velmora/ground'
import { isTriedAgain } from './isTriedAgain.ts'
import type { JudgedRequest } from './SentRequest.ts'

/** What becomes of a request. */
export type Decision =
  | { readonly decision: 'go' | 'refuse' }
  /** The same went out under another number, whose answer is for both. */
  | { readonly decision: 'go'; readonly sharedBy: number }

/** What the user has yet to decide. */
export interface Later {
  readonly later: Promise<Decision>
  readonly isQuiet: boolean
}

/** Whether something went out, and if its page had given it up before, with which status its site answered. */
export interface Outcome {
  readonly isSent: boolean
  readonly status?: number | undefined
}

interface Waiting extends JudgedRequest {
  readonly id: number
  readonly decide: (decision: Decision) => void
  readonly outcome: Deferred<Outcome>
}

// Some pages ask every second, and the user may take a night.
const MAX_TRIES = 30
const MAX_LATE = 1_000
const MAX_LEFT = 50

/** What pages want to send, and the user hasn't decided about. */
export class WaitingRequests {
  #waiting: readonly Waiting[] = []
  /** Given up by their pages, the latest try of each. With a "yes", they can still go out. */
  #left: readonly Waiting[] = []
  /** Somebody has signed in or out since, and a "yes" was for the one who was signed in then. */
  #outlived: readonly Waiting[] = []
  /** Let out, and not yet known to have gone. */
  readonly #leaving = new Map<number, Waiting>()
  /** What went out last. Their pages may yet stop waiting for the answer. */
  #gone: readonly Waiting[] = []

  get all(): readonly JudgedRequest[] {
    return this.#waiting
  }

  add(id: number, judged: JudgedRequest): Later {
    const tries = this.#waiting.filter(each => isTriedAgain(each, judged))
    const late = this.#waiting.filter(({ lateAt }) => lateAt !== undefined)
    const [oldest] = tries.length >= MAX_TRIES ? tries : late.length >= MAX_LATE ? late : []
    if (oldest) this.#take(each => each === oldest)[0]?.decide({ decision: 'refuse' })
    const later = new Promise<Decision>(decide => {
      this.#waiting = [...this.#waiting, { ...judged, id, decide, outcome: new Deferred() }]
    })
    return { later, isQuiet: judged.isQuiet === true }
  }

  /** Whether pages still want any of this. */
  has(told: readonly JudgedRequest[]): boolean {
    return this.#waiting.some(each => told.some(other => isTriedAgain(other, each)))
  }

  /** Whether all of this can still go out in place of pages that have given it up. */
  hasLeft(told: readonly JudgedRequest[]): boolean {
    return told.every(each => this.#left.some(other => isTriedAgain(each, other)))
  }

  /** It would go out with another sign-in than it was made with. */
  noteOutlived(id: number): void {
    const leaving = this.#leaving.get(id)
    const outlived = [...this.#waiting, ...this.#left, ...(leaving ? [leaving] : [])].filter(
      each => each.id === id,
    )
    this.#outlived = [...this.#outlived, ...outlived].slice(-MAX_LEFT)
    this.#take(each => each.id === id)
    this.#left = this.#left.filter(each => each.id !== id)
    for (const each of outlived) each.decide({ decision: 'refuse' })
  }

  isOutlived(told: readonly JudgedRequest[]): boolean {
    return told.some(each => this.#outlived.some(other => isTriedAgain(each, other)))
  }

  /** Whoever is signed in now is asked anew. */
  forgetOutlived(told: readonly JudgedRequest[]): void {
    this.#outlived = this.#outlived.filter(other => !told.some(each => isTriedAgain(each, other)))
  }

  /** Nobody waits for its answer any more. Gives what it was. */
  giveUp(id: number): JudgedRequest | undefined {
    const [gone] = this.#take(each => each.id === id)
    if (!gone) return undefined
    this.forget(each => isTriedAgain(each, gone))
    // A connection that has closed brings nothing back.
    if (gone.request.kind === 'message') gone.decide({ decision: 'refuse' })
    else this.#left = [...this.#left, gone]
    const [oldest] = this.#left.slice(0, -MAX_LEFT)
    if (oldest) this.forget(each => each === oldest)
    return gone
  }

  /** Some of what pages have given up doesn't go out any more, or went out otherwise. */
  forget(isMeant: (each: JudgedRequest) => boolean): void {
    const forgotten = this.#left.filter(isMeant)
    this.#left = this.#left.filter(each => !forgotten.includes(each))
    for (const each of forgotten) each.decide({ decision: 'refuse' })
  }

  /** Whether it went out, or whoever wanted to send it has given up. */
  noteOutcome(id: number, outcome: Outcome): void {
    const known = this.#leaving.get(id)
    known?.outcome.resolve(outcome)
    if (known && outcome.isSent) this.#gone = [...this.#gone, known].slice(-MAX_LEFT)
    this.#leaving.delete(id)
  }

  /** What went out under a number. */
  goneAs(id: number): JudgedRequest | undefined {
    return this.#gone.find(each => each.id === id)
  }

  /**
   * Lets out each thing that was told, once: the latest try that its page still waits for, whose answer the others get, or else
   * what its page has given up.
   */
  async letOut(
    told: readonly JudgedRequest[],
    noteSent: (outcome: Outcome, as: JudgedRequest) => void,
  ): Promise<void> {
    for (const [index, each] of told.entries()) {
      if (told.slice(0, index).some(other => isTriedAgain(other, each))) continue
      const isTold = (other: Waiting) => isTriedAgain(each, other)
      const left = this.#left.filter(isTold)
      this.#left = this.#left.filter(other => !left.includes(other))
      const tries = [...left, ...this.#take(isTold)].toReversed()
      while (tries.length > 0) {
        const latest = tries.shift()
        if (!latest) break
        this.#leaving.set(latest.id, latest)
        latest.decide({ decision: 'go' })
        const outcome = await latest.outcome.promise
        if (!outcome.isSent) continue
        noteSent(outcome, latest)
        for (const other of tries.splice(0)) other.decide({ decision: 'go', sharedBy: latest.id })
      }
    }
  }

  /** None of it ever goes out. */
  refuse(told: readonly JudgedRequest[] = this.all): readonly JudgedRequest[] {
    const refused = this.#take(each => told.some(other => isTriedAgain(other, each)))
    for (const each of refused) each.decide({ decision: 'refuse' })
    return refused
  }

  #take(isMeant: (each: Waiting) => boolean): readonly Waiting[] {
    const taken = this.#waiting.filter(isMeant)
    this.#waiting = this.#waiting.filter(each => !taken.includes(each))
    return taken
  }
}
