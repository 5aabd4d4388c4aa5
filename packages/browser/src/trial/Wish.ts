import type { Origin } from './KnownPresses.ts'
import type { Trust } from './Press.ts'
import type { SentRequest } from './SentRequest.ts'

/** Something that a page wants to send, and where it comes from. */
export interface Wish extends Origin {
  readonly request: SentRequest
  /** A timer sends it that was running before anybody pressed. */
  readonly isByClock?: boolean
}

/** What the presses of several tasks ask for, where nobody knows from which of their pages something comes. */
export interface Caution {
  readonly trust: Trust | undefined
  readonly isSoon: boolean
}
