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

interface Waiting extends JudgedRequest {
  readonly id: number
  readonly decide: (decision: Decision) => void
  readonly outcome: Deferred<boolean>
}

// Some pages ask every second, and the user may take a night.
const MAX_TRIES = 30
const MAX_LATE = 1_000

/** What pages want to send, and the user hasn't decided about. */
export class WaitingRequests {
  #waiting: readonly Waiting[] = []
  /** Let out, and not yet known to have gone. */
  readonly #leaving = new Map<number, Waiting>()

  get all(): readonly JudgedRequest[] {
    return this.#waiting
  }

  add(id: number, judged: JudgedRequest): Later {
    const tries = this.#waiting.filter(each => isTriedAgain(each, judged))
    const late = this.#waiting.filter(({ lateAt }) => lateAt !== undefined)
    const [oldest] = tries.length >= MAX_TRIES ? tries : late.length >= MAX_LATE ? late : []
    if (oldest) this.giveUp(oldest.id)
    const later = new Promise<Decision>(decide => {
      this.#waiting = [...this.#waiting, { ...judged, id, decide, outcome: new Deferred() }]
    })
    return { later, isQuiet: judged.isQuiet === true }
  }

  /** Whether pages still want any of this. */
  has(told: readonly JudgedRequest[]): boolean {
    return this.#waiting.some(each => told.some(other => isTriedAgain(other, each)))
  }

  /** Nobody waits for its answer any more. Gives what it was. */
  giveUp(id: number): JudgedRequest | undefined {
    const [gone] = this.#take(each => each.id === id)
    gone?.decide({ decision: 'refuse' })
    return gone
  }

  /** Whether it went out, or whoever wanted to send it has given up. */
  noteOutcome(id: number, isSent: boolean): void {
    this.#leaving.get(id)?.outcome.resolve(isSent)
    this.#leaving.delete(id)
  }

  /** Lets out each thing that was told, once: the latest try that its page still waits for. The others get its answer. */
  async letOut(told: readonly JudgedRequest[], noteSent: () => void): Promise<void> {
    for (const [index, each] of told.entries()) {
      if (told.slice(0, index).some(other => isTriedAgain(other, each))) continue
      const tries = this.#take(other => isTriedAgain(each, other)).toReversed()
      while (tries.length > 0) {
        const latest = tries.shift()
        if (!latest) break
        this.#leaving.set(latest.id, latest)
        latest.decide({ decision: 'go' })
        if (!(await latest.outcome.promise)) continue
        noteSent()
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
