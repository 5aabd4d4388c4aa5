import { isTicked, labelOf } from '../consequence/fields.ts'
import { FIELD_ROLES, isAction, type SnapshotElement, shownText } from '../session/ariaSnapshot.ts'
import { holderOf, menuIn, repeatedRow, rowAround, rowText, textOfThing } from '../session/rows.ts'
import {
  elementsAround,
  elementsIn,
  enclosingAction,
  isDialog,
  isFoldBeside,
  isMenu,
  isQuestion,
  isSentence,
  levelOf,
} from '../session/surroundings.ts'
import { clipText } from '../tools/browserTool.ts'
import { calendarEntry } from './calendarEntry.ts'
import { isShowing, isTool } from './controls.ts'
import { contentOf, isChecked, labelOfBox, labelOfField, MAX_LABEL, withoutMark } from './fieldContent.ts'
import { formAround } from './formAround.ts'
import { BETWEEN, hasSum, linesIn } from './ownWords.ts'
import { isBarFor, isSelectedRow, looksSelected } from './selectedRows.ts'

/** The part of a page to which a button belongs. */
export interface OwnPart {
  readonly kind: 'row' | 'dialog' | 'form' | 'section'
  /** What it says, in its own words. */
  readonly lines: readonly string[]
  /** Of much, what stands right beside the button, such as one event of a week. */
  readonly beside?: string
  /** What stands in a list between the heading and a form: "Bug 5" and "Bug 7", which it changes. */
  readonly above?: readonly string[]
  /** What it is a part of in its list, if it is a row. */
  readonly row?: SnapshotElement
  /** The part of the row that it works on, such as one event of a calendar's week. */
  readonly thing?: SnapshotElement
  /** No other row has the same button, so that its page may be about the thing, and the row hold only a menu. */
  readonly isAlone?: boolean
  /** Everything in it. */
  readonly elements: readonly SnapshotElement[]
}

/** More isn't seen at a glance to belong to the button. */
const MAX_SEEN = 120

type Test = (element: SnapshotElement) => boolean

interface Circumstances {
  readonly isFilled: Test
  readonly isPurchase: boolean
  /** The menu or bar that it stands in, if it was opened for something. */
  readonly opened?: SnapshotElement | undefined
}

/**
 * The row, dialog or form that a button stands in, else what stands under the nearest heading. Whatever the question
 * shows comes from there: elsewhere on a page, others may write what they like.
 */
export function ownPart(pressed: SnapshotElement, { isFilled, isPurchase, opened }: Circumstances): OwnPart {
  const around = [...elementsAround(pressed)]
  const dialog = around.find(each => isDialog(each) && !isMenu(each))
  // A part of a mail that opens as a whole belongs to that; a menu only hangs on the button that opened it.
  const outer = enclosingAction(pressed)
  const found =
    rowAround(pressed) ?? (outer && (isTool(outer) || hangsOn(outer, pressed)) ? undefined : outer)
  // What a press opened to write in says more than the row that it opened in, but may have rows of its own.
  const isWritten = (field: SnapshotElement) => isFilled(field) || isChecked(field)
  const written = opened && [...elementsIn(opened)].some(isWritten) ? opened : undefined
  const form = written && (ownFormIn(written, pressed, isWritten) ?? written)
  const isOwnRow = (each: SnapshotElement) => !form || around.indexOf(each) < around.indexOf(form)
  const row = found && isOwnRow(found) && !isBarFor(found, pressed) ? found : undefined
  const thing = row && (calendarEntry(pressed, row) ?? row)
  const isAlone = row !== undefined && row !== outer && row !== repeatedRow(pressed)
  const menu = row && menuIn(row, pressed)
  const text = thing ? textOfThing(thing, (isAlone && menu) || pressed) : ''
  // The label of a box stands beside it.
  const said = text === labelOf(pressed) ? '' : text
  if (
    row &&
    thing &&
    (said || (isAlone && menu)) &&
    !(dialog && around.indexOf(dialog) < around.indexOf(row))
  ) {
    const [lines, elements] = [said ? [said] : [], [...elementsIn(thing)]]
    return { kind: 'row', row, thing, isAlone, lines, beside: holderOf(row), elements }
  }
  const beside = buttonsBeside(pressed)
  // What others wrote in a chat, and what a tree of folders leads to, are no part of what stands beside them.
  const isBeside = (role: string) => (each: SnapshotElement) => each.role === role && !around.includes(each)
  const [isLog, isTree] = [isBeside('log'), isBeside('tree')]
  const isOut = (each: SnapshotElement) => beside.has(each) || isLog(each)
  if (dialog) return partOf('dialog', dialog, isOut)
  if (opened) {
    const part = partOf(form ? 'form' : 'section', form ?? opened, isOut)
    // Many a dialog doesn't call itself one.
    return !form && part.lines.some(isQuestion) ? { ...part, kind: 'dialog' } : part
  }
  const filled = formAround(pressed, isFilled)
  // Selected rows are told by themselves.
  if (filled) {
    const part = partOf('form', filled, each => isOut(each) || isSelectedRow(each))
    return { ...part, above: listAbove(filled) }
  }
  // Its fields choose what is shown, such as the page of a list.
  const isField = ({ role }: SnapshotElement) => FIELD_ROLES.has(role)
  const isInList = rowsOfSelection()
  // Each row that has buttons of its own is another thing, but all of them are bought.
  const isOfMany = rowsWithButtons()
  const isOther = (each: SnapshotElement) => !isPurchase && !around.includes(each) && isOfMany(each)
  const isElsewhere = (each: SnapshotElement) =>
    isOut(each) || isTree(each) || isField(each) || isInList(each) || isOther(each)
  const section = sectionAround(pressed, isElsewhere)
  // One without a name is known only by what stands beside it.
  const isSeen = labelOf(pressed) !== '' && section.lines.join('').length <= MAX_SEEN
  if (isSeen || isTool(pressed)) return section
  // What else can be pressed there says nothing of the thing: "Edit", "Copy".
  const actions = new Set(section.elements.filter(isAction).map(labelOf))
  const isTelling = (lines: readonly string[]) =>
    lines.some(line => line.split(' · ').some(piece => !actions.has(piece)))
  const nearest =
    around
      .map(each => partOf('section', each, isElsewhere).lines)
      .find(isTelling)
      ?.join(' · ') ?? ''
  const whole = section.lines.join(' · ')
  const isPart = nearest !== whole && nearest.length < Math.max(MAX_SEEN / 2, whole.length / 3)
  return isPart ? { ...section, beside: nearest } : section
}

/** A longer one isn't read before a decision. */
const MAX_ABOVE = 10

function listAbove(form: SnapshotElement): readonly string[] {
  const boxes = [form, ...elementsAround(form)]
  const box = boxes.find(each => each.parent && each.parent.content[0] !== each)
  const beside = box?.parent?.content ?? []
  const [head, list] = beside.slice(0, box && beside.indexOf(box)).slice(-2)
  if (typeof head !== 'object' || head.role !== 'heading' || typeof list !== 'object' || list.role !== 'list')
    return []
  const items = list.content.filter(part => typeof part !== 'string')
  // Links alone are a menu.
  const isTold = ({ content }: SnapshotElement) =>
    content.some(part => (typeof part === 'string' ? /\p{L}/u.test(part) : !isAction(part)))
  const lines = items.map(item => shownText(item, MAX_SEEN))
  return items.length <= MAX_ABOVE && items.every(isTold) ? lines : []
}

/** Whether a menu stands between them, which pages put into the button that opens it, too. */
function hangsOn(button: SnapshotElement, pressed: SnapshotElement): boolean {
  const around = [...elementsAround(pressed)]
  return around.slice(0, around.indexOf(button)).some(({ role }) => role === 'menu')
}

/** Many a page of settings has a "Save" for each of them. */
function ownFormIn(
  part: SnapshotElement,
  pressed: SnapshotElement,
  isWritten: Test,
): SnapshotElement | undefined {
  const isAlike = (each: SnapshotElement) =>
    each !== pressed && each.role === pressed.role && isAction(each) && labelOf(each) === labelOf(pressed)
  if (!labelOf(pressed) || ![...elementsIn(part)].some(isAlike)) return undefined
  const around = [...elementsAround(pressed)]
  const alone = around.slice(0, around.indexOf(part)).filter(each => ![...elementsIn(each)].some(isAlike))
  return alone.find(each => [...elementsIn(each)].some(isWritten))
}

function partOf(kind: OwnPart['kind'], element: SnapshotElement, isOut: Test): OwnPart {
  const elements = [...elementsIn(element)]
  const isToldByField = toldByFields(elements)
  const help = kind === 'section' ? new Set<string>() : new Set(helpIn(element, elements))
  // They are told with what else is chosen there, and what is off says nothing.
  const isSwitch = ({ role }: SnapshotElement) => role === 'switch'
  const chosen = kind === 'section' ? [] : elements
  const ticked = chosen.filter(isChecked).map(labelOfBox)
  // "voice: tenor"
  const names = new Set([...chosen.filter(isSwitch).map(labelOf), ...ticked, ...ticked.flatMap(partsOf)])
  const isTold = (text: string) => isToldByField(text) || names.has(text) || help.has(text)
  return { kind, lines: withoutEmptyHeads(linesIn(element, { isOut, isTold }), elements), elements }
}

function partsOf(label: string): readonly string[] {
  return label.split(': ')
}

/**
 * What stands beside a single field of several explains how to fill it in, unless it names somebody or a sum: that may be what
 * the page makes of it.
 */
function helpIn(part: SnapshotElement, elements: readonly SnapshotElement[]): readonly string[] {
  const isWritten = ({ role }: SnapshotElement) => FIELD_ROLES.has(role) && !isTicked({ role })
  const fields = elements.filter(isWritten)
  if (fields.length < 2) return []
  const counts = new Map<SnapshotElement, number>()
  for (const each of fields.flatMap(field => [...elementsAround(field)])) {
    counts.set(each, (counts.get(each) ?? 0) + 1)
  }
  return fields.flatMap(field => {
    const boxes = [...elementsAround(field)]
    const box = boxes.slice(0, boxes.indexOf(part)).findLast(each => counts.get(each) === 1)
    const texts = box ? [box, ...elementsIn(box)].flatMap(({ content }) => content) : []
    const said = texts.filter(text => typeof text === 'string').map(text => text.trim())
    const isEmpty = contentOf(field) === ''
    return said.filter(
      text => (isEmpty && /[:：]$/.test(text)) || (isSentence(text) && !hasSum(text) && !NAMED.test(text)),
    )
  })
}

/** A word that begins with a capital letter within a sentence. */
const NAMED = /\p{Ll}[,;]? \p{Lu}/u

/** Under many a heading stands nothing that is told. */
function withoutEmptyHeads(
  lines: readonly string[],
  elements: readonly SnapshotElement[],
): readonly string[] {
  const heads = new Set(elements.filter(({ role }) => role === 'heading').map(labelOf))
  const isHead = (line: string | undefined) => line === undefined || heads.has(line)
  return lines.filter((line, index) => index === 0 || !isHead(line) || !isHead(lines[index + 1]))
}

/** What a field is called, and what stands there, is told by itself. */
function toldByFields(elements: readonly SnapshotElement[]): (text: string) => boolean {
  const fields = elements.filter(({ role, flags }) => FIELD_ROLES.has(role) && !flags.includes('disabled'))
  const told = new Set(
    fields.flatMap(field => {
      const content = contentOf(field)
      // What stands before an empty one may be what was entered there, such as the recipients of a mail.
      const label = content ? labelOfField(field) : field.name
      return [label, content, ...content.split(/[,;]/).map(part => part.trim())]
    }),
  )
  return text => told.has(clipText(withoutMark(text), MAX_LABEL)) || told.has(text)
}

/** What else can be done in place of it: "Reply", "Archive". They may stand in several groups. */
function buttonsBeside(pressed: SnapshotElement): ReadonlySet<SnapshotElement> {
  const row = rowOfButtons(pressed)
  // A mere box may hold anything.
  const isOut = (each: SnapshotElement) =>
    each.role === pressed.role && (each.role !== 'generic' || isAction(each))
  const leftOut = { isOut, isTold: () => false }
  let buttons: readonly SnapshotElement[] = []
  for (const group of elementsAround(pressed)) {
    const inside = [...elementsIn(group)]
    if (inside.some(({ role }) => FIELD_ROLES.has(role)) || linesIn(group, leftOut).length > 0) break
    buttons = inside
  }
  return new Set([pressed, ...(row.length >= MIN_BUTTONS ? row : []), ...buttons])
}

const MIN_BUTTONS = 3

/** The buttons on both sides, as far as nothing else stands between them. One that opens a list may show what was chosen there. */
function rowOfButtons(pressed: SnapshotElement): readonly SnapshotElement[] {
  const beside = pressed.parent?.content ?? []
  const isAlike = (part: string | SnapshotElement) =>
    part === pressed || (typeof part !== 'string' && part.role === 'button' && !isShowing(part))
  const at = beside.indexOf(pressed)
  const start = beside.slice(0, at).findLastIndex(part => !isAlike(part)) + 1
  const length = beside.slice(start).findIndex(part => !isAlike(part))
  const row = beside.slice(start, length < 0 ? undefined : start + length)
  return row.filter(part => typeof part !== 'string')
}

const ROW = /^(?:row|listitem|article|option|treeitem)$/

/** In a list of which some rows are selected, the others have nothing to do with it, and those are told by themselves. */
function rowsOfSelection(): Test {
  const known = new Map<SnapshotElement, ReadonlySet<string>>()
  return ({ role, parent }) => {
    if (!parent) return false
    const rows = known.get(parent) ?? rolesOfSelected(parent)
    known.set(parent, rows)
    return rows.has(role) || (rows.size > 0 && ROW.test(role))
  }
}

function rolesOfSelected({ content }: SnapshotElement): ReadonlySet<string> {
  const parts = content.filter(part => typeof part !== 'string')
  return new Set(parts.filter(part => isSelectedRow(part) || looksSelected(part)).map(({ role }) => role))
}

/** Several side by side that have the same button, such as "Edit" in each card. */
const MIN_ROWS = 2

/** Finds the rows and cards that can be worked on one by one. */
export function rowsWithButtons(): Test {
  const known = new Map<SnapshotElement, ReadonlySet<SnapshotElement>>()
  return element => {
    const { parent } = element
    if (!parent) return false
    const rows = known.get(parent) ?? findRowsWithButtons(parent)
    known.set(parent, rows)
    return rows.has(element)
  }
}

function findRowsWithButtons({ content }: SnapshotElement): ReadonlySet<SnapshotElement> {
  const parts = content.filter(part => typeof part !== 'string')
  const buttonsOf = (part: SnapshotElement) => {
    const actions = [...elementsIn(part)].filter(isAction)
    const [only, ...more] = actions
    // It only leads to another thing.
    const isLink = part.role === 'listitem' && only?.role === 'link' && more.length === 0
    const names = isLink && rowText(part, only) === '' ? [''] : actions.map(labelOf)
    return new Set(names.map((name, index) => `${part.role} ${actions[index]?.role} ${name}`))
  }
  const buttons = parts.map(buttonsOf)
  const counts = new Map<string, number>()
  for (const each of buttons.flatMap(names => [...names])) counts.set(each, (counts.get(each) ?? 0) + 1)
  return new Set(
    parts.filter((_, index) => [...(buttons[index] ?? [])].some(name => (counts.get(name) ?? 0) >= MIN_ROWS)),
  )
}

function sectionAround(pressed: SnapshotElement, isOut: Test): OwnPart {
  let nearest: OwnPart | undefined
  for (const element of elementsAround(pressed)) {
    const sections = sectionsIn(element, pressed, isOut)
    // Above a button may stand no more than a heading.
    const section = sections.find(({ lines }) => lines.length > 1) ?? sections[0]
    if (section) return section
    const part = partOf('section', element, isOut)
    const isNew = !nearest || nearest.lines.length === 0 || (!saysSentence(nearest) && saysSentence(part))
    if (isNew) nearest = part
  }
  // What stands around a page's own menu says nothing of what that does.
  const isOfPage = [...elementsAround(pressed)].some(({ role }) => role === 'navigation')
  return nearest && !isOfPage ? nearest : { kind: 'section', lines: [], elements: [] }
}

/** Single words that stand here and there on a page make none. */
function saysSentence({ lines }: OwnPart): boolean {
  return lines.flatMap(line => line.split(BETWEEN)).some(isSentence)
}

/** What stands under the headings above a button, from the nearest outward, or else under the first below it. */
function sectionsIn(element: SnapshotElement, pressed: SnapshotElement, isOut: Test): readonly OwnPart[] {
  const inside = [...elementsIn(element)]
  const placeOf = new Map(inside.map((each, index) => [each, index]))
  const at = placeOf.get(pressed) ?? 0
  const isOther = (heading: SnapshotElement) => [heading, ...elementsAround(heading)].some(isOut)
  const headings = inside.filter(
    each => each.role === 'heading' && !isOther(each) && !isFoldBeside(each, pressed),
  )
  const above: SnapshotElement[] = []
  for (const heading of headings.filter(each => (placeOf.get(each) ?? 0) < at).toReversed()) {
    if (levelOf(heading) < levelOf(above.at(-1))) above.push(heading)
  }
  // Of several alike, the first is about no more than its own part.
  const isOfAll = (heading: SnapshotElement) =>
    !inside.some(each => each !== heading && each.role === 'heading' && levelOf(each) <= levelOf(heading))
  const below = headings.slice(0, 1).filter(isOfAll)
  return (above.length > 0 ? above : below).map(heading => {
    const start = placeOf.get(heading) ?? 0
    const holding = new Set(elementsAround(heading))
    const isNext = (each: SnapshotElement) =>
      (placeOf.get(each) ?? 0) > Math.max(start, at) && levelOf(each) <= levelOf(heading)
    const next = headings.find(isNext)
    const end = next ? (placeOf.get(next) ?? 0) : inside.length
    const isElsewhere = (each: SnapshotElement) => {
      const from = placeOf.get(each)
      // What holds the heading ends behind it.
      return from !== undefined && (from >= end || (from < start && !holding.has(each)))
    }
    const elements = inside.slice(start, end).filter(each => !isTool(each))
    const leftOut = {
      isOut: (each: SnapshotElement) => isOut(each) || isElsewhere(each),
      isTold: toldByFields(elements),
    }
    return { kind: 'section', lines: linesIn(element, leftOut), elements }
  })
}
