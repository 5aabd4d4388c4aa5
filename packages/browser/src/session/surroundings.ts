import { normalizeLabel } from '../consequence/phrases.ts'
import { ASSURING } from '../consequence/words/index.ts'
import {
  isAction,
  isControl,
  isField,
  isHintShown,
  type SnapshotElement,
  withoutIcons,
} from './ariaSnapshot.ts'
import { isInMiddle } from './Box.ts'
import { oncePerElement } from './oncePerElement.ts'

/** The elements around one, from the nearest outward. */
export function elementsAround({ parent }: SnapshotElement): readonly SnapshotElement[] {
  const found: SnapshotElement[] = []
  for (let each = parent; each; each = each.parent) found.push(each)
  return found
}

/** The whole page that an element stands in. */
export function pageAround(element: SnapshotElement): SnapshotElement {
  return element.parent ? pageAround(element.parent) : element
}

/** The elements right in one, without its own texts. */
export function partsIn(
  element: Pick<SnapshotElement, 'content'> | null | undefined,
): readonly SnapshotElement[] {
  return (element?.content ?? []).filter(part => typeof part !== 'string')
}

/** Everything in an element, in reading order, or no more than the first of it. */
export function elementsIn(
  element: SnapshotElement,
  most = Number.POSITIVE_INFINITY,
): readonly SnapshotElement[] {
  const found: SnapshotElement[] = []
  const visit = ({ content }: SnapshotElement) => {
    for (const part of content) {
      if (found.length >= most) return
      if (typeof part === 'string') continue
      found.push(part)
      visit(part)
    }
  }
  visit(element)
  return found
}

/** The nearest element around one that does something when either is pressed. */
export function enclosingAction(element: SnapshotElement): SnapshotElement | undefined {
  return elementsAround(element).find(isAction)
}

/** Whether a heading is a button that opens one of several parts, and another element stands in none or another of them. */
export function isFoldBeside(heading: SnapshotElement, element: SnapshotElement): boolean {
  const part = enclosingAction(heading)?.parent
  return part ? !elementsAround(element).includes(part) : false
}

/** What does something when an element is clicked, since it stands in its middle. */
export function actionsInMiddle(element: SnapshotElement): readonly SnapshotElement[] {
  return isClickedAtText(element) ? [] : actionsAtMiddle(element)
}

/** With more it is a tile or a part of the page. */
const MAX_ROW_HEIGHT = 80

/** Whether whoever clicks a row means its text, and not the small button that happens to stand in its middle. */
export function isClickedAtText(row: SnapshotElement): boolean {
  const { width = 0 } = row.box ?? {}
  const hits = actionsAtMiddle(row)
  const isSmall = (hit: SnapshotElement) =>
    hit.role === 'button' && hit.box !== null && hit.box.width < width / 2
  return hits.length > 0 && hits.every(isSmall) && isNamedRow(row)
}

/** Whether an element is as high as a row, and its text stands before all that can be pressed there. */
export function isNamedRow(row: SnapshotElement): boolean {
  const { box } = row
  return box !== null && box.height <= MAX_ROW_HEIGHT && !isField(row) && beginsWithText(row)
}

/** Whether a text stands in an element before all that can be pressed there. */
function beginsWithText({ content }: SnapshotElement): boolean {
  for (const part of content) {
    if (typeof part === 'string') {
      if (/[\p{L}\p{N}]/u.test(part)) return true
    } else if (isControl(part)) return false
    else if (beginsWithText(part)) return true
    else if (elementsIn(part).some(isControl)) return false
  }
  return false
}

function actionsAtMiddle({ box, content }: SnapshotElement): readonly SnapshotElement[] {
  if (!box) return []
  const found = new Set<SnapshotElement>()
  const visit = (parts: SnapshotElement['content'], around?: SnapshotElement) => {
    for (const part of parts) {
      if (typeof part === 'string') continue
      const pressed = isAction(part) ? part : around
      if (pressed && part.box && isInMiddle(part.box, box)) found.add(pressed)
      visit(part.content, pressed)
    }
  }
  visit(content)
  return [...found]
}

/** A part of the page that says or asks something, or that holds a form, with the buttons that belong to it. */
export interface PagePart {
  readonly element: SnapshotElement
  /** What it says beside what its buttons and fields do, with the links that stand in sentences, line by line. */
  readonly text: string
  readonly fields: readonly SnapshotElement[]
  readonly actions: readonly SnapshotElement[]
}

const DIALOG_ROLES: ReadonlySet<string> = new Set(['dialog', 'alertdialog'])

/** With more buttons and links it is the page itself, unless it calls itself a dialog. */
const MAX_ACTIONS = 10

/**
 * The parts of the page that an element stands in, from the nearest outward: the row of a list, a dialog with its
 * question, a banner, a form.
 */
export function* partsAround(element: SnapshotElement): Generator<PagePart> {
  for (const each of elementsAround(element)) {
    const part = partOf(each)
    if (isPage(each) && !isDialog(each)) {
      const dialog = elementsAround(each).find(isDialog)
      if (dialog) yield partOf(dialog)
      return
    }
    yield part
    if (isDialog(each)) return
  }
}

const isPage = oncePerElement((element): boolean => {
  const { text, actions } = partOf(element)
  if (actions.length <= MAX_ACTIONS) return false
  // "All of these will be deleted:" may be followed by any number of links.
  const isAnnounced = text.split('\n').some(line => /[:：]$/.test(line) && isQuestion(line))
  const isListed = (action: SnapshotElement) =>
    action.role === 'link' && elementsAround(action).some(({ role }) => role === 'listitem')
  return !isAnnounced || actions.filter(action => !isListed(action)).length > MAX_ACTIONS
})

export function isDialog({ role }: SnapshotElement): boolean {
  return DIALOG_ROLES.has(role)
}

const MIN_CHOICES = 3

/** Whether a dialog is a menu: it holds nothing but buttons, and says nothing. */
export const isMenu = oncePerElement((dialog): boolean => {
  if (!isDialog(dialog) || isQuestion(dialog.name)) return false
  const actions = elementsIn(dialog).filter(isAction)
  const isSilent = (part: string | SnapshotElement, index: number, beside: Beside): boolean =>
    isCaption(part, index, beside) ||
    (typeof part === 'string'
      ? !/\p{L}/u.test(part)
      : isAction(part) || (part.role !== 'heading' && !isField(part) && part.content.every(isSilent)))
  return actions.length >= MIN_CHOICES && dialog.content.every(isSilent)
})

type Beside = SnapshotElement['content']

/** Whether a text between the choices of a menu only says what the next of them are for: "Edit field". */
function isCaption(part: string | SnapshotElement, index: number, beside: Beside): boolean {
  const [text = '', ...more] = typeof part === 'string' ? [part] : part.role === 'generic' ? part.content : []
  const choicesIn = (parts: Beside) => parts.filter(each => typeof each !== 'string' && isAction(each))
  const isShort = typeof text === 'string' && text !== '' && more.length === 0 && !isSentence(text)
  const [before, behind] = [beside.slice(0, index), beside.slice(index + 1)].map(choicesIn)
  return isShort && (before?.length ?? 0) >= MIN_CHOICES && (behind?.length ?? 0) > 0
}

const CELLS: ReadonlySet<string> = new Set(['row', 'cell', 'gridcell'])

export const partOf = oncePerElement((element): PagePart => {
  const lines: string[] = []
  const fields: SnapshotElement[] = []
  const actions: SnapshotElement[] = []
  const add = (given: string, isInLine: boolean) => {
    const text = withoutIcons(given)
    const line = lines.at(-1)
    if (!text || line?.includes(text)) return
    if (isInLine && line !== undefined) lines[lines.length - 1] = `${line} ${text}`
    else lines.push(text)
  }
  const visit = ({ role, name, content }: SnapshotElement, isInLine: boolean) => {
    // What a cell or a heading is called is put together from all that stands there, also from its buttons.
    const isPutTogether = CELLS.has(role) ? content.length > 0 : role === 'heading' && content.some(isButton)
    if (!isPutTogether) add(name, isInLine)
    // "Delete ", "all" in bold letters, " files?": these stand in one line.
    const isSentence = content.some(part => typeof part === 'string' && /\p{L}/u.test(part))
    let hasBegun = isInLine
    for (const part of content) {
      if (typeof part === 'string') add(part, hasBegun)
      else if (isField(part)) fields.push(part)
      else if (isAction(part) && !isLabelIn(content, part)) {
        actions.push(part)
        if (isSentence && part.role === 'link') add(part.name || part.text, hasBegun)
      } else if (!isHintShown(part)) visit(part, isSentence && hasBegun)
      hasBegun = isSentence
    }
  }
  visit(element, false)
  return { element, text: lines.join('\n'), fields, actions }
})

function isButton(part: string | SnapshotElement): boolean {
  return typeof part !== 'string' && part.role === 'button'
}

/** Over the label of a field, the mouse pointer is that over a button. */
function isLabelIn(content: SnapshotElement['content'], { role, text }: SnapshotElement): boolean {
  return (
    role === 'generic' &&
    content.some(part => typeof part !== 'string' && isField(part) && part.name === text)
  )
}

/** Whether a text says something, and isn't only a title or a few words beside a button. */
export function isSentence(text: string): boolean {
  const words = text.match(/[\p{L}\p{N}]+/gu) ?? []
  const signs = text.match(/[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]/gu) ?? []
  return words.length >= 5 || signs.length >= 10
}

/** The dialog around a button, or else the nearest part of the page that says anything beside it. */
export function speakingPart(element: SnapshotElement): PagePart | undefined {
  // What stands beside "YES" may only be what its boxes are called.
  const saysMore = ({ text, fields }: PagePart) =>
    /[\p{L}\p{N}]/u.test(fields.reduce((rest, { name }) => rest.replace(name, ''), text))
  const parts = [...partsAround(element)].filter(saysMore)
  return parts.find(part => isDialog(part.element)) ?? parts[0]
}

/** The lines there that ask something: "Do you really want to delete it?" */
export function questionAround(element: SnapshotElement): string {
  const { text = '' } = speakingPart(element) ?? {}
  return text.split('\n').filter(isQuestion).join('\n')
}

/**
 * Greek ends its questions with a semicolon. In "(?i)" and an address, the sign asks nothing. Some leave it out: "Are you sure you
 * want to delete bill 7".
 */
export function isQuestion(line: string): boolean {
  return /\?(?![\p{L}\p{N}=:])|？|؟|՞|\p{sc=Greek}\s*;/u.test(line) || asksWhetherSure(line)
}

const SURE_WORDS = 4

function asksWhetherSure(line: string): boolean {
  const words = normalizeLabel(line.slice(0, 60)).split(/[^\p{L}']+/u)
  return words.length > SURE_WORDS && words.slice(0, SURE_WORDS).every(word => ASSURING.has(word))
}

/** How deep a heading stands among others. */
export function levelOf(heading: SnapshotElement | undefined): number {
  if (!heading) return Number.POSITIVE_INFINITY
  return Number(heading.flags.find(flag => flag.startsWith('level='))?.slice(6) ?? 2)
}

const MENUS: ReadonlySet<string> = new Set(['menu', 'listbox', 'tooltip'])

/** Whether an element stands in what lies over the page. Many a page hides all that is below from readers. */
export function isInMenu(element: SnapshotElement): boolean {
  return elementsAround(element).some(each => MENUS.has(each.role) || isDialog(each))
}
