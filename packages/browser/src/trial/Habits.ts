import type { KnownEntry } from '../session/Entries.ts'
import { carriedBy } from './carriedBy.ts'
import { isCountedOn, isSameRequest, outlineOf } from './isSameRequest.ts'
import { KeptLooks } from './KeptLooks.ts'
import type { SentRequest } from './SentRequest.ts'

const MAX_KNOWN = 200
/** From then on, it is one. */
const TIMES = 2
/** What began with a press may be tried again a few times where the site doesn't answer it well. */
const TIMES_AFTER_PRESS = 10

interface Habit {
  last: SentRequest
  times: number
  /** The site took the last one. */
  isAnswered: boolean
  readonly isPressed: boolean
  /** As it was last sent by a page that nobody had acted on. */
  free?: SentRequest
}

export function placeOf({ method, url, to = '' }: SentRequest): string {
  return `${method} ${(url || to).replace(/[?#].*/s, '')}`
}

/** What pages send again and again while nobody presses or types. */
export class Habits {
  #known: readonly Habit[] = []
  /** What pages say to their workers by themselves, but for which thing it is about. Many a program says hundreds as it begins. */
  readonly #work = new Set<string>()
  readonly looks = new KeptLooks()

  /** Something went out: by a press, or by itself, perhaps from a page that nobody had acted on. */
  note(request: SentRequest, isPressed: boolean, isFree = false): void {
    if (request.isWork) {
      if (isFree) this.#work.add(outlineOf(request))
      return
    }
    const known = this.#find(request)
    if (known && isFree) known.free = request
    if (!known) {
      const free = isFree && { free: request }
      const habit = { last: request, times: isPressed ? 0 : 1, isAnswered: false, isPressed, ...free }
      this.#known = [habit, ...this.#known].slice(0, MAX_KNOWN)
    } else if (!isPressed) {
      known.last = request
      known.times++
      known.isAnswered = false
    }
  }

  noteAnswer(request: SentRequest): void {
    const known = this.#find(request)
    if (known) known.isAnswered = true
  }

  has(request: SentRequest): boolean {
    const known = this.#find(request)
    if (!known) return false
    return known.times >= (known.isPressed && !known.isAnswered ? TIMES_AFTER_PRESS : TIMES)
  }

  /** Whether a page has sent the very same before anybody acted on it, or asked the same of its worker for another thing. */
  isFree(request: SentRequest): boolean {
    if (request.isWork) return this.#work.has(outlineOf(request))
    const free = this.#find(request)?.free
    return free !== undefined && isSameRequest(free, request)
  }

  /** Whether a page has sent the same before anybody acted on it, but for its numbers: it asks for another page of a list. */
  isFreeOfOthers(request: SentRequest): boolean {
    const areNumbers = (before: string, now: string) => /^\d+ \d+$/.test(`${before} ${now}`)
    return this.#known.some(({ free }) => free && isSameRequest(free, request, areNumbers))
  }

  /** Where pages send something that holds this already. */
  placesOf(entry: KnownEntry): readonly string[] {
    const sent = this.#known.map(({ last }) => last)
    return sent.filter(request => carriedBy(request, [entry]).length > 0).map(placeOf)
  }

  #find(request: SentRequest): Habit | undefined {
    return this.#known.find(({ last }) => isSameRequest(last, request, isCountedOn))
  }
}
