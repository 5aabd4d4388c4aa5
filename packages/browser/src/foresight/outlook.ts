import type { ToolInput } from '@velmora/core/tools'
import type { ApprovalDetail } from '@velmora/core/types'
import { textIn } from '@velmora/ground'
import type { McpToolResult } from '@velmora/mcp'
import { isCredentialField, labelOf } from '../consequence/fields.ts'
import { answerText, extractYaml, splitSections } from '../session/answerSections.ts'
import { FIELD_ROLES, parseAriaSnapshot, type SnapshotElement } from '../session/ariaSnapshot.ts'
import type { BrowserSession } from '../session/BrowserSession.ts'
import type { BrowserMapping } from '../tools/browserTool.ts'
import { describeSurroundings } from './describeSurroundings.ts'
import { isSameMeanwhile } from './isSameMeanwhile.ts'
import type { PageFacts } from './pageFacts.ts'

type Page = ReadonlyMap<string, SnapshotElement>

/** What a step would do, as the whole page shows it now. */
export interface Outlook {
  /** What it acts on, if it names or presses anything. */
  readonly element: SnapshotElement | undefined
  /** The step names an element that isn't there any more, or has become another. */
  readonly isGone: boolean
  readonly details: readonly ApprovalDetail[]
  /** The references of the fields that hold passwords and the like. */
  readonly secrets: readonly string[]
}

/** A fresh outline of the whole page; nothing when there is none, as behind a dialog. */
export function pageIn({ content, isError }: McpToolResult): Page | undefined {
  const outline = splitSections(answerText(content)).find(({ title }) => title === 'Snapshot')
  const yaml = outline && !isError ? extractYaml(outline.lines) : null
  return yaml === null ? undefined : parseAriaSnapshot(yaml)
}

/** What a step acts on, as the page shows it now. */
export function elementOf(
  { name }: BrowserMapping,
  input: ToolInput,
  session: BrowserSession,
  page: Page,
): SnapshotElement | undefined {
  return name === 'browser_press_key' ? focusIn(page) : findAgain(page, session, refIn(name, input))
}

export function outlookFor(
  { name, classify }: BrowserMapping,
  input: ToolInput,
  session: BrowserSession,
  page: Page,
  element: SnapshotElement | undefined,
  facts: PageFacts,
): Outlook {
  const isPurchase = classify(input).class === 'purchase'
  const known = { entries: session.entries(), facts, isPurchase, isKey: name === 'browser_press_key' }
  return {
    element,
    isGone: refIn(name, input) !== '' && !element,
    details: element ? describeSurroundings(element, known) : [],
    secrets: [...page.values()].filter(isSecretField).map(each => each.ref),
  }
}

function refIn(tool: string, input: ToolInput): string {
  return textIn(input, tool === 'browser_drag' ? 'endRef' : 'ref')
}

function focusIn(page: Page): SnapshotElement | undefined {
  return [...page.values()].find(({ flags }) => flags.includes('active'))
}

function isSecretField(element: SnapshotElement): boolean {
  return FIELD_ROLES.has(element.role) && isCredentialField(element)
}

/** The element as it is now. With another label it has another reference, though the label may only have counted on. */
function findAgain(page: Page, session: BrowserSession, ref: string): SnapshotElement | undefined {
  const known = session.element(ref)
  if (!known) return page.get(ref)
  const elapsed = Date.now() - session.readAt
  const isSame = (each: SnapshotElement) =>
    each.role === known.role && isSameMeanwhile(labelOf(known), labelOf(each), elapsed)
  const there = page.get(known.ref)
  if (there) return isSame(there) ? there : undefined
  const [counted, ...more] = [...page.values()].filter(
    each => isSame(each) && labelOf(each) !== labelOf(known),
  )
  return more.length === 0 ? counted : undefined
}
