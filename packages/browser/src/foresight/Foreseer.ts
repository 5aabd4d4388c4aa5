import type { ActionDraft, Foresight, ToolContext, ToolInput, ToolResult } from '@velmora/core/tools'
import { textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { dependsOnFocus } from '../consequence/classifyKey.ts'
import type { BrowserSession } from '../session/BrowserSession.ts'
import { RUN_SCRIPT } from '../session/script.ts'
import { type BrowserMapping, serverTarget } from '../tools/browserTool.ts'
import { changedPage } from '../tools/results.ts'
import { describeEntries } from './describeSurroundings.ts'
import { isSameMeanwhile } from './isSameMeanwhile.ts'
import { elementOf, type Outlook, outlookFor, pageIn } from './outlook.ts'
import { factsIn, factsScript } from './pageFacts.ts'
import { pictureIn, pictureScript } from './pagePicture.ts'

/** Calls a tool of the automation server for a look that changes nothing. */
type Look = (name: string, args: ToolInput, signal: AbortSignal) => Promise<McpToolResult>

type Refusal = ToolResult | undefined

/**
 * Looks at the page before the user is asked about a step, to show what it would send, and again just before the step
 * runs. By itself or because of the step before, a page may put another button into the place of the one that was
 * judged, or the focus elsewhere.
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
    if (await this.#hasFocusMoved(mapping, input, signal))
      return { possible: false, result: this.#changed('The focus has moved', 'no key was pressed') }
    const outlook = await this.#outlook(mapping, input, signal)
    if (!outlook) return { possible: true }
    if (outlook.isGone)
      return { possible: false, result: this.#changed('The element has changed', 'the step was not run') }
    const picture = await this.#look(RUN_SCRIPT, { code: pictureScript(outlook) }, signal)
      .then(pictureIn)
      // The words say most of it.
      .catch(() => undefined)
    return { possible: true, details: outlook.details, ...(picture && { picture }) }
  }

  /** Why a step doesn't run, if the page no longer does what was judged, or what the user agreed to. */
  async refusal(
    mapping: BrowserMapping,
    input: ToolInput,
    approved: ToolContext['approved'],
    signal: AbortSignal,
  ): Promise<Refusal> {
    if (approved && !(await this.#isAsApproved(mapping, input, approved, signal)))
      return this.#changed('What the user agreed to has changed', 'the step was not run')
    if (mapping.name === 'browser_click') return this.#refusalOfClick(mapping, input, signal)
    const hasMoved = await this.#hasFocusMoved(mapping, input, signal)
    return hasMoved && mapping.classify(input).consequential
      ? this.#changed('The focus has moved', 'no key was pressed')
      : undefined
  }

  async findFocus(signal: AbortSignal): Promise<void> {
    const answer = await this.#look('browser_snapshot', { boxes: true }, signal)
    this.#session.apply('browser_snapshot', answer, {})
  }

  /** Whether a key would now go elsewhere than where it was judged. */
  async #hasFocusMoved(mapping: BrowserMapping, input: ToolInput, signal: AbortSignal): Promise<boolean> {
    if (mapping.name !== 'browser_press_key' || !dependsOnFocus(textIn(input, 'key'))) return false
    const judged = mapping.classify(input)
    const elapsed = Date.now() - this.#session.readAt
    await this.findFocus(signal)
    return !isSameDraft(judged, mapping.classify(input), elapsed)
  }

  async #refusalOfClick(mapping: BrowserMapping, input: ToolInput, signal: AbortSignal): Promise<Refusal> {
    const ref = textIn(input, 'ref')
    const element = this.#session.element(ref)
    if (!element) return undefined
    const judged = mapping.classify(input)
    const elapsed = Date.now() - this.#session.readAt
    const answer = await this.#look('browser_snapshot', { target: serverTarget(element.ref), boxes: true }, signal)
    if (answer.isError) return mapping.fromServerResult(answer, input)
    const isThere = this.#session.renew(ref, answer)
    const now = mapping.classify(input)
    const isHarmless = !judged.consequential && !now.consequential
    if (isThere && (isHarmless || isSameDraft(judged, now, elapsed))) return undefined
    return this.#changed('The element has changed', 'it was not clicked')
  }

  #changed(change: string, outcome: string): ToolResult {
    return changedPage(this.#session.page(), change, outcome)
  }

  /** Whether the user would read the same again. The step then acts on the element as it is now. */
  async #isAsApproved(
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
    const element = elementOf(mapping, input, this.#session, page)
    const facts = factsIn(await this.#look(RUN_SCRIPT, { code: factsScript(page.values(), element) }, signal))
    return outlookFor(mapping, input, this.#session, page, element, facts)
  }
}

function isSameDraft(before: ActionDraft, now: ActionDraft, elapsedMs: number): boolean {
  return isSameMeanwhile(JSON.stringify(before), JSON.stringify(now), elapsedMs)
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
