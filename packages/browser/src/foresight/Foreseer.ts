import type { Foresight, ToolContext, ToolInput } from '@velmora/core/tools'
import { textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import type { BrowserSession } from '../session/BrowserSession.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import type { BrowserMapping } from '../tools/browserTool.ts'
import { changedPage } from '../tools/results.ts'
import { describeEntries } from './describeSurroundings.ts'
import { textsIn, textsScript } from './fieldTexts.ts'
import { isSameMeanwhile } from './isSameMeanwhile.ts'
import { type Outlook, outlookFor, pageIn } from './outlook.ts'
import { pictureIn, pictureScript } from './pagePicture.ts'

/** Calls a tool of the automation server for a look that changes nothing. */
type Look = (name: string, args: ToolInput, signal: AbortSignal) => Promise<McpToolResult>

/**
 * Looks at the page before the user is asked about a step, to show what it would send, and again before the step runs:
 * the page must still do what the user agreed to.
 */
export class Foreseer {
  readonly #session: BrowserSession
  readonly #look: Look

  constructor(session: BrowserSession, look: Look) {
    this.#session = session
    this.#look = look
  }

  async foresee(mapping: BrowserMapping, input: ToolInput, signal: AbortSignal): Promise<Foresight> {
    // Behind a dialog, only what was entered is known.
    if (this.#session.modalState())
      return { possible: true, details: describeEntries(this.#session.entries()) }
    const outlook = await this.#outlook(mapping, input, signal)
    if (!outlook) return { possible: true }
    if (outlook.isGone) {
      const result = changedPage(this.#session.page(), 'The element has changed', 'the step was not run')
      return { possible: false, result }
    }
    const picture = await this.#look(RUN_SCRIPT, { code: pictureScript(outlook) }, signal)
      .then(pictureIn)
      // The words say most of it.
      .catch(() => undefined)
    return { possible: true, details: outlook.details, ...(picture && { picture }) }
  }

  /** Whether the user would read the same again. The step then acts on the element as it is now. */
  async isAsApproved(
    mapping: BrowserMapping,
    input: ToolInput,
    { details, requestedAt = '' }: NonNullable<ToolContext['approved']>,
    signal: AbortSignal,
  ): Promise<boolean> {
    const outlook = await this.#outlook(mapping, input, signal)
    if (!outlook) return true
    if (outlook.isGone || (details && !isSameList(details, outlook.details, requestedAt))) return false
    const ref = textIn(input, 'ref')
    if (outlook.element && ref) this.#session.renewWith(ref, outlook.element)
    return true
  }

  async #outlook(
    mapping: BrowserMapping,
    input: ToolInput,
    signal: AbortSignal,
  ): Promise<Outlook | undefined> {
    const page = pageIn(await this.#look('browser_snapshot', { boxes: true }, signal))
    if (!page) return undefined
    const texts = textsIn(await this.#look(RUN_SCRIPT, { code: textsScript(page.values()) }, signal))
    return outlookFor(mapping, input, this.#session, page, texts)
  }
}

type Details = Outlook['details']

function isSameList(before: Details, now: Details, since: string): boolean {
  const elapsed = Date.now() - Date.parse(since)
  return (
    before.length === now.length &&
    before.every(({ label, value }, index) => {
      const other = now[index]
      return other?.label === label && isSameMeanwhile(value, other.value, elapsed)
    })
  )
}
