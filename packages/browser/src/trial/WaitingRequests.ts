import { Deferred } from '@velmora/ground'
import { isSameRequest } from './isSameRequest.ts'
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

interface Waiting extends JudgedRequest {
  readonly id: number
  readonly decide: (decision: Decision) => void
  readonly outcome: Deferred<boolean>
}

/** Some pages ask every second, and the user may take a night. */
const MAX_SAME = 30

/** What pages want to send, and the user hasn't decided about. */
export class WaitingRequests {
  #waiting: readonly Waiting[] = []
  /** Let out, and not yet known to have gone. */
  readonly #leaving = new Map<number, Waiting>()

  get all(): readonly JudgedRequest[] {
    return this.#waiting
  }

  add(id: number, judged: JudgedRequest): Later {
    const same = this.#waiting.filter(({ request }) => isSameRequest(request, judged.request))
    if (same.length >= MAX_SAME) this.#take(each => each === same[0])[0]?.decide({ decision: 'refuse' })
    const later = new Promise<Decision>(decide => {
      this.#waiting = [...this.#waiting, { ...judged, id, decide, outcome: new Deferred() }]
    })
    return { later, isQuiet: judged.isQuiet === true }
  }

  /** Whether it went out, or whoever wanted to send it has given up. */
  noteOutcome(id: number, isSent: boolean): void {
    this.#leaving.get(id)?.outcome.resolve(isSent)
    this.#leaving.delete(id)
  }

  /**
   * Lets out each thing that was told, once: the newest request for it that its page still waits for. The others get its
   * answer.
   */
  async letOut(told: readonly JudgedRequest[], noteSent: () => void): Promise<void> {
    for (const [index, { request }] of told.entries()) {
      const isTold = told.slice(0, index).some(other => isSameRequest(other.request, request))
      if (isTold) continue
      const same = this.#take(each => isSameRequest(request, each.request)).toReversed()
      while (same.length > 0) {
        const newest = same.shift()
        if (!newest) break
        this.#leaving.set(newest.id, newest)
        newest.decide({ decision: 'go' })
        if (!(await newest.outcome.promise)) continue
        noteSent()
        for (const each of same.splice(0)) each.decide({ decision: 'go', sharedBy: newest.id })
      }
    }
  }

  /** None of it ever goes out. */
  refuse(told: readonly JudgedRequest[] = this.all): readonly JudgedRequest[] {
    const refused = this.#take(({ request }) => told.some(each => isSameRequest(each.request, request)))
    for (const each of refused) each.decide({ decision: 'refuse' })
    return refused
  }

  #take(isMeant: (each: Waiting) => boolean): readonly Waiting[] {
    const taken = this.#waiting.filter(isMeant)
    this.#waiting = this.#waiting.filter(each => !taken.includes(each))
    return taken
  }
}
