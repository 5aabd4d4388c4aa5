import { isSameRequest } from './isSameRequest.ts'
import type { JudgedRequest, SentRequest } from './SentRequest.ts'

interface Refused extends Pick<JudgedRequest, 'request' | 'isForEntry'> {
  readonly step: string | undefined
  readonly since: number
  /** When the page last tried it again by itself. */
  triedAt: number
}

const MAX_REMEMBERED = 200
/** Within this time, a page that tries something again does so once more. */
const TRIED_AGAIN_MS = 40_000

/** What the user refused. Pages try it again by themselves, also after they were opened anew. */
export class Refusals {
  #refused: readonly Refused[] = []

  add(requests: readonly JudgedRequest[], step: string | undefined): void {
    const since = Date.now()
    const refused = requests.map(({ request, isForEntry = false }) => {
      return { request, isForEntry, step, since, triedAt: 0 }
    })
    this.#refused = [...refused, ...this.#refused].slice(0, MAX_REMEMBERED)
  }

  has(request: SentRequest): boolean {
    return this.#of(request).length > 0
  }

  /** Whether the page tries something again that nobody has pressed for since. */
  holdsBack(request: SentRequest, last: { readonly step: string | undefined; readonly at: number }): boolean {
    const refused = this.#of(request)
    // Not every press means what a page tries again by itself.
    const isPressedFor = ({ step, since, triedAt }: Refused) =>
      last.at >= since && (step === last.step || Date.now() - triedAt > TRIED_AGAIN_MS)
    if (refused.length === 0 || refused.some(isPressedFor)) return false
    for (const each of refused) each.triedAt = Date.now()
    return true
  }

  /** Who is asked about the same step once more, and agrees, means what they refused before. */
  settle(request: SentRequest, step: string | undefined): void {
    if (this.#of(request).some(each => each.step === step)) this.forget([request])
  }

  /** The user has agreed to the very same since. */
  forget(requests: readonly SentRequest[]): void {
    const refused = requests.flatMap(request => this.#of(request))
    this.#refused = this.#refused.filter(each => !refused.includes(each))
  }

  /** The user has agreed since to all that was entered there. */
  forgetEntered(request: SentRequest): void {
    const refused = this.#of(request)
    this.#refused = this.#refused.filter(each => !each.isForEntry || !refused.includes(each))
  }

  #of(request: SentRequest): readonly Refused[] {
    return this.#refused.filter(each => isSameRequest(each.request, request))
  }
}
