import type { ToldStep } from '../session/Entries.ts'
import { placeOf } from './Habits.ts'
import type { JudgedRequest } from './SentRequest.ts'

interface Gone {
  readonly judged: JudgedRequest
  /** The agent knows. */
  isTold: boolean
}

const MAX_REMEMBERED = 50

/** What pages gave up before the user had decided. Until then, it isn't to go out at another try either. */
export class GivenUp {
  #gone: readonly Gone[] = []
  #lastAt = 0

  add(judged: JudgedRequest): void {
    this.#lastAt = Date.now()
    this.#gone = [...this.#gone, { judged, isTold: false }].slice(-MAX_REMEMBERED)
  }

  get all(): readonly JudgedRequest[] {
    return this.#gone.map(({ judged }) => judged)
  }

  /** The user may still be asked about it. */
  get untold(): readonly JudgedRequest[] {
    return this.#gone.flatMap(({ judged, isTold }) => (isTold ? [] : judged))
  }

  get lastAt(): number {
    return this.#lastAt
  }

  get isTold(): boolean {
    return this.#gone.every(({ isTold }) => isTold)
  }

  /** The user has decided about what the page wanted to send for a step. */
  settle(step: ToldStep | undefined): void {
    this.#gone = this.#gone.filter(({ judged }) => judged.step?.id !== step?.id)
  }

  /** The agent has heard that nothing went out for a step. */
  noteTold(step: ToldStep | undefined): void {
    for (const each of this.#gone) each.isTold ||= each.judged.step?.id === step?.id
  }

  /** The steps of which the agent has yet to hear, but for what pages still want to send, or what went out otherwise. */
  takeUntold(
    waiting: readonly JudgedRequest[],
    isSettled: (judged: JudgedRequest) => boolean,
  ): readonly (ToldStep | undefined)[] {
    // Many a page asks its site again and again, and gives up each time.
    const told = this.#gone.flatMap(({ judged, isTold }) => (isTold ? judged : []))
    const places = new Set([...told, ...waiting].map(({ request }) => placeOf(request)))
    const untold = this.all.filter(each => !places.has(placeOf(each.request)) && !isSettled(each))
    for (const each of this.#gone) each.isTold = true
    return [...new Set(untold.map(({ step }) => step))]
  }
}
