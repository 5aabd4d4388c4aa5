import type { ToolContext } from '@velmora/core/tools'
import type { ToldByPress } from '../consequence/toldByPress.ts'
import type { PageState } from '../session/BrowserSession.ts'
import type { ToldStep } from '../session/Entries.ts'
import type { SentRequest } from './SentRequest.ts'

/** What may go out for a press without a question. */
export type Trust =
  /** The user agreed to it before: everything. */
  | 'agreed'
  /** Its name is harmless: everything but what is known to have a consequence. */
  | 'harmless'
  /** Nobody knows what it does, or it types something: only what is known to be harmless. */
  | 'open'

export interface Press extends ToldByPress {
  /** What tells the step from others. */
  readonly step?: string
  /** As a question tells it. */
  readonly told?: ToldStep
  readonly trust: Trust
  readonly page: PageState
  /** It only fills in fields, or leaves them. */
  readonly isFilling?: boolean
  /** What it writes. A page that sends that does so for this press. */
  readonly typed?: readonly string[]
  /** It writes words, which are known again in whatever holds them. */
  readonly isText?: boolean
  /** Boxes or switches were changed on its page, and nobody has agreed to that. */
  readonly hasTicked?: boolean
  /** It calls off what it stands in: "Cancel", or the Escape key. */
  readonly leaves?: boolean
  /** What stands in the field that it leaves as it found it. */
  readonly leftAsItWas?: string | undefined
  /** What the user has agreed to already, though the page gave up sending it. */
  readonly agreed?: readonly SentRequest[]
  /** To be called before anything goes out for it that may change something. */
  readonly takesEffect?: ToolContext['takesEffect']
  /** Hears that something goes out for it that may change something. */
  readonly goesOut?: (request: SentRequest) => void
  /** Its page has kept how it is shown, and nothing else is left to do for that. */
  readonly keepsLook?: () => void
  /** What of the user's files something would tell whoever gets it, unless the user has let that go. */
  readonly carries?: ToolContext['carries']
}
