import type { ConsequenceVerdict } from '../consequence/verdict.ts'
import type { ToldStep } from '../session/Entries.ts'

/** What a page wants to send. */
export interface SentRequest {
  readonly method: string
  readonly url: string
  /** What the browser needs it for, such as "document", "fetch" or "ping"; "message" for one over an open connection. */
  readonly kind: string
  readonly body: string
  /** The address at the other end of an open connection. */
  readonly to?: string
  /** The end of a long one. */
  readonly rest?: string
  /** It does nothing by itself, so that only what it tells counts. */
  readonly isPlain?: boolean
  /** It fills a frame of its page, which may be hidden: many a small device is set so. */
  readonly isInside?: boolean
  /** The page's code wants a part of a page for it, and so has something to show. */
  readonly isForPart?: boolean
  /** The page doesn't wait for the answer, and so can't show it. */
  readonly isUnheeded?: boolean
  /** It is said to a worker of the page's own, and so leaves the browser only later, if ever. */
  readonly isWork?: boolean
}

/** With what it is likely to cause. */
export interface JudgedRequest {
  readonly request: SentRequest
  readonly verdict: ConsequenceVerdict
  /** The step that it is for. */
  readonly step?: ToldStep
  /** Nobody is asked about it by itself: it waits for a "yes" to something else. */
  readonly isQuiet?: boolean
  /** It only saves what was entered, which nobody had agreed to by then. */
  readonly isForEntry?: boolean
  /** When it came by the page's own clock. Nothing for what came while somebody acted. */
  readonly lateAt?: number
}
