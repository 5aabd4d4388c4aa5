import { actionsInMiddle } from '../session/actionsInMiddle.ts'
import { decoded } from '../session/addresses.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { cellsPressedAlone } from '../session/cells.ts'
import { oncePerElement } from '../session/oncePerElement.ts'
import { kindOfAddress } from '../session/questionPages.ts'
import { rowAround } from '../session/rows.ts'
import {
  isAction,
  isField,
  type SnapshotElement,
  shownText,
  withoutIcons,
} from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, enclosingAction, pageAround, partsIn } from '../session/surroundings.ts'
import { classifyButton, mayAskItself } from './classifyButton.ts'
import { classifyLink, type PageLinks, readLinks, urlsOf } from './classifyLink.ts'
import { opensContent } from './contentList.ts'
import { decidedAtOnce } from './decidedAtOnce.ts'
import { hasDrawnBox, isIconName, withoutDrawnSigns } from './drawnWords.ts'
import { isEditable, isSearchField, isTicked, labelOf } from './fields.ts'
import { isInFolderList } from './folderList.ts'
import { isCancellable } from './isCancellable.ts'
import { isDrawnHead } from './isDrawnHead.ts'
import { isHarmlessName, mayMake } from './isHarmlessName.ts'
import { judgeDevice } from './judgeDevice.ts'
import { isOnlyHere } from './keptHere.ts'
import { leavesCell } from './leavesCell.ts'
import { isAddress } from './linkAddress.ts'
import { normalizeLabel } from './phrases.ts'
import {
  type ConsequenceVerdict,
  firstIn,
  HARMLESS,
  mostSevere,
  OPEN,
  REASONS,
  UNKNOWN,
  UNLABELLED,
  UNSURE,
} from './verdict.ts'
import { CLOSES, CONTENT_VOCABULARY, DECIDES, GRAVE, VOCABULARY } from './words/index.ts'

/**
 * What clicking an element, or pressing it in another way, is likely to cause. A button asks unless it is known to be
 * harmless; everything else asks when its words announce a consequence.
 */
export function classifyActivation(
  element: SnapshotElement | undefined,
  page: PageState,
): ConsequenceVerdict {
  if (!element) return UNKNOWN
  const pressed = isEditable(element) ? [] : pressedWith(element)
  const own = mostSevere(pressed.map(each => triedOrNot(each, page)))
  const left = leavesCell(element, page)
  return mostSevere(own.mayStay ? [left, own] : [own, left])
}

/** What a click on an element presses. Whoever presses the picture in a button presses the button. */
export function pressedWith(element: SnapshotElement): readonly SnapshotElement[] {
  const pressed = isAction(element) || isTicked(element) ? element : (enclosingAction(element) ?? element)
  return [pressed, ...actionsInMiddle(element)]
}

/** Nobody tries "×", "Hide" or "Clear" where something is kept in the browser alone: it may be gone with that. */
function triedOrNot(element: SnapshotElement, page: PageState): ConsequenceVerdict {
  const verdict = classifyPressed(element, page)
  const reading = page.kind === 'page' ? page.reading : undefined
  if (verdict.mayStay) return verdict
  const isUnknown = verdict.isOpen && verdict.cls === 'communicate' && !isTicked(element)
  // "Payment" names what stands below it.
  const mayName = verdict.cls === 'purchase' && !labelsOf(element).some(label => GRAVE(label))
  if ((isUnknown || mayName) && reading && isDrawnHead(element)) return { ...OPEN, mayStay: true }
  const isHiding =
    verdict === HARMLESS && rowAround(element) && labelsOf(element).some(label => CLOSES(label))
  const isLosing = (isUnknown || isHiding) && reading && isOnlyHere(element, reading)
  if (!isLosing) return verdict
  // Beside what was written on the page, it may just as well save that.
  return rowAround(element) ? { cls: 'delete', reason: REASONS.lost } : UNSURE
}

/** What the words of a label announce, if anything. */
export function consequenceOfLabel(label: string): readonly ConsequenceVerdict[] {
  return firstIn(VOCABULARY, normalizeLabel(label))
}

function classifyPressed(element: SnapshotElement, page: PageState): ConsequenceVerdict {
  // It does nothing, unless the page wakes it up before it is pressed.
  if (element.flags.includes('disabled')) return OPEN
  const labels = labelsOf(element)
  // The page's code can hear the press, and do what the link says.
  const isCommand = labels.some(label => isShortLabel(label) && GRAVE(label))
  if ((element.flags.includes('jumps') || leadsToName(element, labels)) && !isCommand) return HARMLESS
  if (isRealLink(element)) {
    // As for a button that does the same, what it then sends is judged by itself.
    if (
      isSent(element, page) &&
      isNamedHarmless(labels) &&
      classifyLink({ url: element.url, labels: [] }) === HARMLESS
    )
      return HARMLESS
    const verdict = followed(element, page)
    // Its page may ask for it in any way, so that only what the address itself tells is sure to wait for the user.
    const isTold = classifyLink({ url: element.url, labels: [] }).cls === verdict.cls
    const isTried = isSent(element, page) || (isTold && mayAskItself(element, [verdict], page))
    return isTried ? { ...verdict, isOpen: true } : verdict
  }
  const field = isTicked(element) ? element : fieldCalledBy(element)
  if (field) return isTicked(field) ? classifyTick(field, labels) : HARMLESS
  if (labels.some(hasDrawnBox)) return classifyTick(element, labels.map(withoutDrawnSigns))
  if (labels.length === 0) {
    const outer = enclosingAction(element)
    if (outer) return classifyPressed(outer, page)
    if (isSlot(element)) return UNLABELLED
    if (isMereText(element) || marksRow(element)) return { ...UNLABELLED, mayStay: true }
    return element.flags.includes('opens') || isInHeader(element) || isInSearch(element)
      ? HARMLESS
      : UNLABELLED
  }
  const isPicture = element.role === 'img' && !labels.some(label => isShortLabel(label) || GRAVE(label))
  return (isAction(element) && !isShowing(element) && !isPicture) || isSlot(element)
    ? classifyButton(element, labels, page)
    : classifyContent(element, labels, page)
}

/** Many a table shows the empty box of a row only while the mouse rests there, so that no other has one. */
function marksRow(element: SnapshotElement): boolean {
  const isCell = (part: string | SnapshotElement) => typeof part === 'object' && /cell$/.test(part.role)
  const isInRow = () => element.parent?.content.some(isCell) === true || rowAround(element) !== undefined
  return element.flags.includes('tick-box') && isInRow()
}

/** "Edit" or "Show". */
export function isNamedHarmless(labels: readonly string[]): boolean {
  return labels.length > 0 && labels.every(isHarmlessName) && !labels.some(mayMake)
}

/** Whether a link sends what it does, as a form would, which always waits for the user. */
function isSent(link: RealLink, page: PageState): boolean {
  const reading = page.kind === 'page' ? page.reading : undefined
  return link.flags.includes('posts') && reading !== undefined && !isOnlyHere(link, reading)
}

/** What asking for the address of a link is likely to cause, by all that the page says of it. */
export function followed(link: RealLink, page: PageState): ConsequenceVerdict {
  const isSentOrAsked = link.flags.includes('acts')
  // One question is enough: that which its page asks.
  if (!isSentOrAsked && leadsToQuestion(link, page)) return HARMLESS
  const said = { url: link.url, labels: labelsOf(link), isSentOrAsked, isInHeader: isInHeader(link) }
  const around = linksAround(link)
  const url = page.kind === 'page' ? (URL.parse(link.url, page.url)?.href ?? '') : ''
  return mostSevere([classifyLink(said, around), judgeDevice(url, urlsOf(around))])
}

/** Whether a link leads to what it is called, as "#Mia%20Wolf" does: commands of a page's code have no blanks in their names. */
function leadsToName({ url }: SnapshotElement, labels: readonly string[]): boolean {
  const place = url?.startsWith('#') ? decoded(url.slice(1)) : ''
  return place.includes(' ') && labels.every(label => label === place)
}

function leadsToQuestion({ url }: RealLink, page: PageState): boolean {
  if (page.kind !== 'page' || !page.asking?.size) return false
  const kind = kindOfAddress(URL.parse(url, page.url)?.href ?? '')
  return kind !== undefined && page.asking.has(kind)
}

/** A cell that says nothing of its own, such as "Free" in a plan of rooms: pressing it may book. */
function isSlot(cell: SnapshotElement): boolean {
  const row = cell.parent
  if (!row || !cell.flags.includes('cursor=pointer') || !cellsPressedAlone(row).includes(cell)) return false
  // An empty one of a grid is there to be filled.
  if (!labelOf(cell) && elementsAround(row).some(({ role }) => /grid$/.test(role))) return false
  const rows = partsIn(row.parent)
  const cells = rows.flatMap(({ content }) => content).filter(part => typeof part !== 'string')
  return cells.filter(each => labelOf(each) === labelOf(cell)).length > 1
}

function linksAround(element: SnapshotElement): PageLinks {
  return linksOn(pageAround(element))
}

/** By the element that holds the page. */
export const linksOn = oncePerElement((page): PageLinks => {
  const links = elementsIn(page).filter(isRealLink)
  return readLinks(links.map(link => ({ url: link.url, labels: labelsOf(link) })))
})

/** The field that is ticked, or gets the focus, when the text beside it is pressed. */
function fieldCalledBy(element: SnapshotElement): SnapshotElement | undefined {
  if (element.role !== 'generic') return undefined
  const inside = elementsIn(element)
  const beside = partsIn(element.parent)
  // Many a box is drawn by an element beside it, which says nothing.
  const called = beside.filter(part =>
    element.text ? part.name === element.text : beside.length === 2 && isTicked(part),
  )
  const holdsButton = inside.some(each => isAction(each) && each.role !== 'option')
  return (holdsButton ? called : [...inside, ...called]).find(isField)
}

/** A longer sentence is what is agreed to when the form is sent. */
const MAX_WORDS_OF_TICK = 5

/** Ticking a box changes a form, and buys nothing before that is sent. Some boxes act at once. */
function classifyTick(field: SnapshotElement, called: readonly string[]): ConsequenceVerdict {
  const row = rowAround(field)
  // A box "archive" beside the link to the table "archive" only says which one it marks.
  const things = new Set(row ? elementsIn(row).filter(isRealLink).flatMap(labelsOf) : [])
  const labels = called.filter(label => !things.has(label))
  const commands = labels.filter(label => wordCount(label) <= MAX_WORDS_OF_TICK)
  const announced = commands.flatMap(consequenceOfLabel).filter(({ cls }) => cls !== 'purchase')
  // "Request a receipt" is what happens once its form is sent, so that trying it tells more.
  const tried = announced.map((each): ConsequenceVerdict => ({ ...each, isOpen: true }))
  const verdict = mostSevere([...tried, ...decidedAtOnce(field, labels)])
  // It marks its row, which the next press takes back.
  const isMark = labels.length === 0 && row !== undefined
  return verdict.isOpen && (isMark || isCancellable(field)) ? { ...verdict, mayStay: true } : verdict
}

/** Commands are short. What is longer is the subject of a mail, a product, the name of a file. */
export function isShortLabel(label: string): boolean {
  return wordCount(label) <= 3
}

function wordCount(label: string): number {
  return label.split(/\s+/).length
}

function classifyContent(
  element: SnapshotElement,
  labels: readonly string[],
  page: PageState,
): ConsequenceVerdict {
  if (opensContent(element, page)) return HARMLESS
  if (isShowing(element) && !isHeading(element)) {
    const commands = labels.filter(label => element.role === 'option' || isShortLabel(label))
    const isChoice = element.role === 'option' || isInList(element)
    const decided = isChoice ? decidedAtOnce(element, labels) : []
    return mostSevere([...commands.flatMap(consequenceOfLabel), ...decided])
  }
  const commands = labels.filter(isShortLabel).map(normalizeLabel)
  // Rows open, also where a program posts something for that.
  const isInRow = [element, ...elementsAround(element)].some(({ role }) => role === 'row')
  const isKnown = isHeading(element) || isInRow || isInFolderList(element)
  const isCommand = commands.some(label => DECIDES(label) || GRAVE(label))
  const mayStay = isMereText(element) && !isCommand && { mayStay: true as const }
  return mostSevere([
    ...(isKnown ? [] : [{ ...OPEN, ...mayStay }]),
    ...commands.flatMap(label => firstIn(CONTENT_VOCABULARY, label)),
  ])
}

/** Where the mouse pointer is no hand, a press mostly begins to write: in a cell of a table that a page draws itself. */
function isMereText(element: SnapshotElement): boolean {
  const isPlain =
    /^(?:generic|gridcell)$/.test(element.role) && !isAction(element) && !enclosingAction(element)
  return isPlain && /[\p{L}\p{N}]/u.test(element.name || shownText(element))
}

/** By its name alone "Blue shoes" may be a button that shows "Buy now". */
export function labelsOf(element: SnapshotElement): readonly string[] {
  const { role, name, text } = element
  const named = withoutIcons(name)
  if (!named) return [withoutIcons(CONTENT_ROLES.has(role) ? shownText(element) : text)].filter(Boolean)
  const written = withoutIcons(writtenIn(element))
  const isIcon = isIconName(written) && !GRAVE(written)
  return /\p{L}/u.test(written) && !isIcon && !withoutBlanks(named).includes(withoutBlanks(written))
    ? [named, written]
    : [named]
}

function withoutBlanks(label: string): string {
  return label.toLowerCase().replace(/\s+/g, '')
}

/** The text in an element. What its pictures are called, nobody sees. */
function writtenIn({ content }: SnapshotElement): string {
  const texts = content.map(part => {
    if (typeof part === 'string') return part
    return part.role === 'img' ? '' : part.name || writtenIn(part)
  })
  return texts.join(' ').replace(/\s+/g, ' ').trim()
}

/** These are read as a whole, wherever in them a text stands. */
const CONTENT_ROLES: ReadonlySet<string> = new Set([
  'row',
  'cell',
  'gridcell',
  'listitem',
  'article',
  'figure',
])

/** They show a part of the page, choose something, or sort a table. */
const SHOWING: ReadonlySet<string> = new Set(['tab', 'option', 'treeitem', 'columnheader'])

/** Many a tree of folders, or list to choose from, is made of links without an address, and many a tab is a button. */
function isShowing(element: SnapshotElement): boolean {
  const { role, parent } = element
  const isInside = role === 'link' && (SHOWING.has(parent?.role ?? '') || isInList(element))
  return SHOWING.has(role) || isHeading(element) || isInside
}

function isInList({ parent }: SnapshotElement): boolean {
  return [parent, parent?.parent].some(each => each?.role === 'listbox')
}

/** Such as the tab "Payment". */
function isHeading({ role, parent }: SnapshotElement): boolean {
  return role === 'tab' || role === 'columnheader' || parent?.role === 'tablist'
}

/** Without a name, it sorts or filters, and so does a button in it. */
function isInHeader(element: SnapshotElement): boolean {
  return [element, ...elementsAround(element)].some(each => each.role === 'columnheader' || endsHead(each))
}

/** The browser takes the last of a table's heads for that of a row where an empty cell follows. */
function endsHead({ role, parent }: SnapshotElement): boolean {
  const cells = partsIn(parent)
  return (
    role === 'rowheader' &&
    cells.some(cell => cell.role === 'columnheader') &&
    cells.every(cell => /header$/.test(cell.role) || (!cell.name && cell.content.length === 0))
  )
}

/** Without a name, a button beside the only thing to write there searches, empties it, or opens its options. */
function isInSearch(element: SnapshotElement): boolean {
  const search = elementsAround(element).find(({ role }) => role === 'search')
  const fields = search ? elementsIn(search).filter(isField) : []
  return fields.length === 1 && fields.every(isSearchField)
}

type RealLink = SnapshotElement & { readonly url: string }

/** One that only leads somewhere; others are buttons in disguise. */
export function isRealLink(element: SnapshotElement): element is RealLink {
  const { role, url } = element
  return role === 'link' && url !== null && isAddress(url)
}
