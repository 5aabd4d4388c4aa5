import type { AddressedLink } from '../consequence/classifyLink.ts'
import { labelOf } from '../consequence/fields.ts'
import type { ConsequenceVerdict } from '../consequence/verdict.ts'
import type { ModalState } from './answerSections.ts'
import { parsePage } from './ariaSnapshot.ts'
import type { PageState } from './BrowserSession.ts'
import { isSameMeanwhile } from './isSameMeanwhile.ts'
import { NO_FACTS, type PageFacts } from './pageFacts.ts'
import { repeatedRow } from './rows.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsAround, elementsIn, pageAround } from './surroundings.ts'

/**
 * The whole page at one moment. What the model sees of it, the rules, the question to the user and the last look before a
 * step all come from such a reading, so that none of them knows of anything else than the others.
 */
export interface PageReading extends Omit<PageFacts, 'elements'> {
  /** Holds all others. */
  readonly root: SnapshotElement
  /** By reference. */
  readonly elements: ReadonlyMap<string, SnapshotElement>
  readonly readAt: number
}

/** What a step is judged by. */
export interface PageView {
  page(): PageState
  element(ref: string): SnapshotElement | undefined
  /** Where pressed keys go. */
  focused(): SnapshotElement | undefined
  /** What the page turned out to do when this step was tried, if it wanted to send something for it. */
  foundFor(step: string): ConsequenceVerdict | undefined
  /** Whether the site may save something in the browser that nothing holds back, and send it whenever it likes. */
  savesHere(): boolean
  modalState(): ModalState | null
  /** Whether the last step wrote in a field that its page has taken away since, with what was written. */
  hasTakenEntry(): boolean
  /** What was pressed last, about which a dialog asks. */
  lastPressed(): SnapshotElement | undefined
  /** Whether a dialog only asks once more for what the user has agreed to: that around an element, or else the browser's own. */
  isAskedAgain(pressed?: SnapshotElement): boolean
  tabUrl(index: number): string | null
  /** The links among which some page showed an address, with what they said. */
  linksAround(url: string): readonly AddressedLink[]
}

export function readingOf(
  outline: string,
  facts: PageFacts = NO_FACTS,
  boxes?: ReadonlyMap<string, SnapshotElement>,
): PageReading {
  return { ...facts, ...parsePage(outline, facts, boxes), readAt: Date.now() }
}

/** They hold sign-ins and reports of faults, and nothing that the user does. */
const HELPERS = /^(?:firebase|workbox|sentry)/i

/** Whether the site saves something in the browser first, and sends it whenever it likes. */
export function savesIn({ databases }: PageReading): boolean {
  return databases.some(name => !HELPERS.test(name))
}

/** Whether nothing holds back what is saved there. Many a site leaves an empty database behind that one of its pages once made. */
export function savesUnheard(reading: PageReading): boolean {
  return savesIn(reading) && /^(?:page|opener)$/.test(reading.keeper)
}

export function focusIn({ elements }: PageReading): SnapshotElement | undefined {
  let focused = [...elements.values()].find(isActive)
  // Each frame has a focus of its own, and keys go to that of the one that has the page's.
  while (focused?.role === 'iframe' && !focused.flags.includes('editable')) {
    const inside = elementsIn(focused).find(isActive)
    if (!inside) break
    focused = inside
  }
  return focused
}

function isActive({ flags }: SnapshotElement): boolean {
  return flags.includes('active')
}

/**
 * An element in a later reading. Under another label it has another reference, though the label may only have counted on.
 * Nothing when it is gone or has become another.
 */
export function findAgain(
  { elements, readAt }: PageReading,
  known: SnapshotElement,
  since: number,
): SnapshotElement | undefined {
  const elapsed = readAt - since
  const isSame = (each: SnapshotElement) =>
    each.role === known.role && isSameMeanwhile(labelOf(known), labelOf(each), elapsed)
  const there = elements.get(known.ref)
  if (there) return isSame(there) ? there : undefined
  const alike = [...elements.values()].filter(isSame)
  const drawnAnew = inSameRow(known, alike)
  if (drawnAnew) return drawnAnew
  const [only, ...more] = alike.length > 1 ? alike.filter(each => isAtPlaceOf(each, known)) : alike
  if (!only || more.length > 0) return undefined
  // The page has drawn it anew. Of several "Delete", it would be that of another row.
  return labelOf(only) !== labelOf(known) || isOnlyOne(known) ? only : undefined
}

/** Many a page draws its whole list anew every few seconds. A row that says the very same, as no other does, is the one it was. */
function inSameRow(known: SnapshotElement, alike: readonly SnapshotElement[]): SnapshotElement | undefined {
  const row = repeatedRow(known)
  if (!row) return undefined
  const level = elementsAround(known).indexOf(row)
  const said = JSON.stringify(outlineOf(row))
  const isThere = (each: SnapshotElement) => {
    const around = elementsAround(each)[level]
    return around !== undefined && JSON.stringify(outlineOf(around)) === said
  }
  const [only, ...more] = alike.filter(isThere)
  return more.length === 0 && allLike(known).filter(isThere).length === 1 ? only : undefined
}

/** All that a part of the page says, but for its references. */
function outlineOf({ role, name, text, url, content }: SnapshotElement): readonly unknown[] {
  return [role, name, text, url, ...content.map(part => (typeof part === 'string' ? part : outlineOf(part)))]
}

function isOnlyOne(element: SnapshotElement): boolean {
  return allLike(element).length === 1
}

/** On its page, itself among them. */
function allLike(element: SnapshotElement): readonly SnapshotElement[] {
  return elementsIn(pageAround(element)).filter(each => {
    return each.role === element.role && labelOf(each) === labelOf(element)
  })
}

/** In a list, each row may count for itself. */
function isAtPlaceOf(element: SnapshotElement, known: SnapshotElement): boolean {
  return placeOf(element) === placeOf(known)
}

function placeOf(element: SnapshotElement): string {
  const { parent } = element
  return parent ? `${placeOf(parent)}.${parent.content.indexOf(element)}` : ''
}
