import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { isCredentialField, isEditable, isTicked, labelOf } from '../consequence/fields.ts'
import {
  FIELD_ROLES,
  isAction,
  isControl,
  isUnseen,
  type SnapshotElement,
  shownText,
  withoutIcons,
} from '../session/ariaSnapshot.ts'
import { isWithin } from '../session/Box.ts'
import { BETWEEN, isSaidBy } from '../session/rows.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import { clipText, masked } from '../tools/browserTool.ts'
import { columnAbove } from './columnAbove.ts'

export const MAX_LABEL = 80

/** What stands in a field, or is chosen there. */
export function contentOf(field: SnapshotElement): string {
  if (isTicked(field) || isSuggested(field) || !FIELD_ROLES.has(field.role)) return ''
  if (holdsChips(field)) return chipsIn(field)
  const options = optionsIn(field)
  const chosen = options.filter(({ flags }) => flags.includes('selected')).map(labelOf)
  const isWritten = options.length === 0 || isSuggesting(field)
  const text = isWritten ? writtenIn(field) : chosen.join(', ')
  const value = withoutIcons(text).replace(/(?<!\s)\s*[,;]$/, '')
  if (value && isCredentialField(field)) return masked(value)
  return value === nameOf(field) || OPENS_LIST.test(value) ? '' : value
}

function writtenIn(field: SnapshotElement): string {
  return searchedIn(field) || drawnText(field) || textBeside(field)
}

function searchedIn(field: SnapshotElement): string {
  return field.text || ([...elementsIn(field)].find(isFieldInList)?.text ?? '')
}

/** Many a list to choose from is a box around the field in which one can search it. */
export function isFieldInList(field: SnapshotElement): boolean {
  return field.role === 'textbox' && [...elementsAround(field)].some(({ role }) => role === 'combobox')
}

/** What a number in a field counts, where that stands right beside it: " %", " €". */
export function unitOf(field: SnapshotElement): string {
  const beside = field.parent?.content ?? []
  const at = beside.indexOf(field)
  const [before = '', behind = ''] = [beside[at - 1], beside[at + 1]].map(part => {
    return (typeof part === 'object' ? part.text : part)?.trim()
  })
  const unit = UNIT.test(behind) ? behind : SIGN.test(before) ? before : ''
  return unit && /^[\d.,\s]+$/.test(field.text) ? ` ${unit}` : ''
}

/** A button before a sum may take it away: "Minus". Between two buttons, it is only counted up and down. */
export function signOf(field: SnapshotElement): string {
  const beside = field.parent?.content ?? []
  const at = beside.indexOf(field)
  const [before, behind] = [beside[at - 1], beside[at + 1]].map(part =>
    typeof part === 'object' && part.role === 'button' ? labelOf(part) : '',
  )
  return !behind && MINUS.test(before ?? '') && /^\d[\d.,\s]*$/.test(field.text) ? '−' : ''
}

const MINUS = /^(?:[-−–]|minus|moins|menos|meno|min|eksi|минус|μείον|マイナス|负|負|减|減)$/iu

const SIGN = /^(?:[%‰°]|\p{Sc})$/u
const UNIT = /^(?:[%‰°]|\p{Sc}|\p{L}{1,3})$/u

/** Some lists to choose from have a field with an arrow beside them. */
const OPENS_LIST = /^[▼▾▿⌄]$/

function optionsIn(field: SnapshotElement): readonly SnapshotElement[] {
  return [...elementsIn(field)].filter(({ role }) => role === 'option')
}

/** Below a field, pages suggest what could be entered there, and mark the first as selected before anybody takes it. */
function isSuggesting({ role, flags }: SnapshotElement): boolean {
  return role === 'combobox' && flags.includes('expanded')
}

function isSuggested({ role, parent }: SnapshotElement): boolean {
  return role === 'listbox' && parent !== null && isSuggesting(parent)
}

/**
 * Lists that a page draws itself have what was chosen there beside the field in which one can search them, and many a mail
 * has its recipients in a list with the field for the next one.
 */
function textBeside(field: SnapshotElement): string {
  const { role, name, parent } = field
  if (searchedIn(field) || !parent || optionsIn(field).length > 0) return ''
  if (role !== 'combobox') return parent.role === 'list' ? chipsIn(parent) : ''
  const drawn = parent.content.filter(part => typeof part !== 'string' && isDrawnFor(part, field))
  if (name && drawn.length === 0 && !hasNoRoom(field)) return parent.role === 'list' ? chipsIn(parent) : ''
  const texts = parent.content.map(part => {
    if (typeof part === 'string') return part
    return drawn.includes(part) ? shownText(part) : ''
  })
  return texts.filter(said => said && !ASKS.test(said)).join(' ') || chipsIn(parent)
}

/** "Select…" */
const ASKS = /(?:…|\.{3})$/

/** Narrower than a letter or two, a field only waits for somebody to search. What is chosen is drawn beside it. */
const MIN_ROOM = 12

/** Whether a text lies where a field is, or beside one without room. */
function isDrawnFor(part: SnapshotElement, field: SnapshotElement): boolean {
  if (part.role !== 'generic' || isUnseen(part)) return false
  return (
    hasNoRoom(field) ||
    isCleared(field) ||
    (part.box !== null && field.box !== null && isWithin(part.box, field.box))
  )
}

/** Whether a "×" right behind a field without a name takes away what was chosen there. */
function isCleared({ name, parent }: SnapshotElement): boolean {
  const beside = parent?.parent?.content ?? []
  const next = beside.find((_, index) => index > 0 && beside[index - 1] === parent)
  return !name && typeof next === 'object' && next.role === 'button' && /^[×✕✖]$/.test(textOf(next))
}

function textOf({ content }: SnapshotElement): string {
  return content.map(part => (typeof part === 'string' ? part : textOf(part))).join('')
}

function hasNoRoom({ box }: SnapshotElement): boolean {
  return box !== null && box.width > 0 && box.width < MIN_ROOM
}

/** Such as recipients, each of which can be taken away. */
function chipsIn({ role, content }: SnapshotElement): string {
  if (role !== 'list' && role !== 'listbox') return ''
  const parts = content.filter(part => typeof part === 'string' || !FIELD_ROLES.has(part.role))
  const texts = parts.map(part => (typeof part === 'string' ? part : chipText(part)))
  return texts.map(withoutIcons).filter(Boolean).join(', ')
}

function chipText(part: SnapshotElement): string {
  if (part.role === 'button') return ''
  const texts = part.content.map(inner => (typeof inner === 'string' ? inner : chipText(inner)))
  return part.name || texts.filter(Boolean).join(' ')
}

/** Recipients and the like stand in a list that calls itself one to choose from, with buttons to take them away. */
function holdsChips(element: SnapshotElement): boolean {
  const isControl = ({ role }: SnapshotElement) => role === 'button' || role === 'textbox'
  return element.role === 'listbox' && [...elementsIn(element)].some(isControl)
}

function drawnText(field: SnapshotElement): string {
  const content = field.content.filter(
    part => typeof part === 'string' || !(isHidden(part) || isSuggested(part) || isFieldInList(part)),
  )
  return shownText({ ...field, content }, Number.POSITIVE_INFINITY)
}

export function isChecked(field: SnapshotElement): boolean {
  return isTicked(field) && field.flags.includes('checked')
}

/** In a table of rights, a box is called what its row and its column are. */
export function labelOfBox(box: SnapshotElement): string {
  const name = nameOf(box)
  const place = placeInTable(box)
  if (!place) return name || textBehind(box) || labelOfField(box)
  // Many a box is called all that its row says.
  const isCalledLikeRow = place.row !== '' && `${name} `.startsWith(`${place.row} `)
  if (isCalledLikeRow) return place.row
  const before = name || place.column ? '' : textsBefore(box)
  return before || [place.row, (!isDataCell(box) && name) || place.column].filter(Boolean).join(': ')
}

/** "Table · Delete", where several rows of a table without heads begin alike, and each ends with its box. */
function textsBefore(box: SnapshotElement): string {
  const cell = [box, ...elementsAround(box)].find(isDataCell)
  const cells = (cell?.parent?.content ?? []).filter(part => typeof part !== 'string')
  const texts = cells.at(-1) === cell ? cells.slice(0, -1).map(rowName).filter(Boolean) : []
  return texts.length > 1 ? clipText(texts.join(BETWEEN), MAX_LABEL) : ''
}

/** Many a page draws its boxes as icons, and puts what they are for behind them. */
function textBehind(box: SnapshotElement): string {
  const beside = box.parent?.content ?? []
  const next = beside[beside.indexOf(box) + 1]
  return typeof next === 'string' ? clipText(withoutDrawnSigns(withoutIcons(next)), MAX_LABEL) : ''
}

/** The heads of rows and columns are none. */
export function isDataCell({ role }: SnapshotElement): boolean {
  return role === 'cell' || role === 'gridcell'
}

interface TablePlace {
  readonly row: string
  readonly column: string
}

/** By what people find something in a table. */
function placeInTable(element: SnapshotElement): TablePlace | undefined {
  const cell = [element, ...elementsAround(element)].find(isDataCell)
  const row = cell?.parent
  const rows = [...(row ? elementsAround(row) : [])].find(({ role }) =>
    /^(?:table|grid|treegrid)$/.test(role),
  )
  if (!cell || !row || !rows) return undefined
  const heads = headRow(rows)
  const head = heads?.content[row.content.indexOf(cell)]
  return {
    row: nameOfRow(row, cell),
    // A box there selects all rows.
    column: typeof head === 'object' && !holdsField(head) ? labelOf(head) || shownText(head) : '',
  }
}

/** What the head of its table calls a field. */
export function columnOf(field: SnapshotElement): string {
  return placeInTable(field)?.column ?? ''
}

/** What tells the row of a cell from others, unless it is that cell. */
function nameOfRow(row: SnapshotElement, cell: SnapshotElement): string {
  const cells = row.content.filter(part => typeof part !== 'string')
  const isSaying = (each: SnapshotElement) =>
    each !== cell &&
    (each.role === 'rowheader' || ![...elementsIn(each)].some(isControl)) &&
    rowName(each) !== ''
  const [start] = cells
  const first = cells.find(isSaying) ?? start
  if (first && !holdsField(first)) return first === cell ? '' : rowName(first)
  const field = nameFieldIn(row)
  return field && ![...elementsIn(cell)].includes(field) ? clipText(field.text, MAX_LABEL) : ''
}

/** Among several rows to write in, each is known by the first words written there. In a single one, they are no name yet. */
export function nameFieldIn(row: SnapshotElement): SnapshotElement | undefined {
  const isWritten = (part: string | SnapshotElement) =>
    typeof part !== 'string' && part.role === row.role && [...elementsIn(part)].some(isEditable)
  if ((row.parent?.content ?? []).filter(isWritten).length < 2) return undefined
  const fields = [...elementsIn(row)].filter(field => isEditable(field) && !isCredentialField(field))
  return fields.find(({ text }) => /\p{L}/u.test(text))
}

/** The row that names the columns of a table. Where the rest is scrolled below it, it is a table of its own. */
export function headRow(table: SnapshotElement): SnapshotElement | undefined {
  const heads = rowsIn(table).filter(row => row.content.some(isColumnHead) && !isFormRow(row))
  // Many a row of sums is made of heads, too.
  const [own] = heads.toSorted((a, b) => namesIn(b) - namesIn(a))
  if (own) return own
  const [first, ...groups] = table.content.filter(part => typeof part !== 'string')
  const [head, ...others] = first?.role === 'rowgroup' ? rowsIn(first) : []
  // Some programs make only the first of its cells a head.
  if (head && others.length === 0 && groups.length > 0 && isHeadRow(head)) return head
  const beside = table.parent?.content ?? []
  const before = beside[beside.indexOf(table) - 1]
  const [only, ...more] = typeof before === 'object' && before.role === 'table' ? rowsIn(before) : []
  return more.length === 0 ? only : undefined
}

function rowsIn(table: SnapshotElement): readonly SnapshotElement[] {
  return [...elementsIn(table)].filter(({ role }) => role === 'row')
}

/** What a cell is called in a calendar or a plan: "Wednesday, 13". */
export function labelOfCell(cell: SnapshotElement): string {
  return [placeInTable(cell)?.column, rowName(cell)].filter(Boolean).join(', ')
}

/** A form may have a field's name in a head beside it. A box among the heads of columns selects all rows. */
function isFormRow({ content }: SnapshotElement): boolean {
  const cells = content.filter(part => typeof part !== 'string').filter(isDataCell)
  const fields = cells.flatMap(cell => [...elementsIn(cell)]).filter(({ role }) => FIELD_ROLES.has(role))
  return fields.length > 1 || fields.some(({ role }) => role !== 'checkbox')
}

function isHeadRow({ content }: SnapshotElement): boolean {
  const [first, ...others] = content.filter(part => typeof part !== 'string')
  return first?.role === 'rowheader' && others.every(cell => ![...elementsIn(cell)].some(isEditable))
}

function isColumnHead(part: string | SnapshotElement): boolean {
  return typeof part !== 'string' && part.role === 'columnheader'
}

function namesIn({ content }: SnapshotElement): number {
  return content.filter(part => typeof part !== 'string' && /\p{L}/u.test(labelOf(part) || shownText(part)))
    .length
}

function rowName(cell: SnapshotElement): string {
  return clipText(withoutIcons(labelOf(cell) || shownText(cell)), MAX_LABEL)
}

/** Some fields have their name only as a text before them. */
export function labelOfField(field: SnapshotElement): string {
  const place = placeInTable(field)
  const name = nameOf(field)
  const own = FORMAT.test(name) || holdsChips(field) ? '' : name
  let label =
    (own && place?.row && isInEachRow(field) && !isSaidBy(own, place.row) ? `${place.row}: ${own}` : own) ||
    (place?.column
      ? [place.row, place.column].filter(Boolean).join(': ')
      : headOfRow(field) || columnAbove(field))
  const start = textBeside(field) && field.parent ? field.parent : field
  for (let each = start; !label && each.parent; each = each.parent) {
    const { content } = each.parent
    const before = content.slice(0, content.indexOf(each))
    // What stands before another field or several buttons is about those.
    const isAnothers = (part: SnapshotElement) => holdsField(part) || countActions(part) >= MIN_TOOLS
    const last = before.findLastIndex(part => typeof part !== 'string' && isAnothers(part))
    const texts = before.slice(last + 1).map(part => {
      if (typeof part === 'string') return part
      // A hint that only shows under the mouse names at most the field right beside it.
      if (part.role === 'listitem' || isUnseen(part) || (each !== start && isHintOnly(part))) return ''
      // The name may be a link to what it means, in a row of its own.
      const said = withoutDrawnSigns(labelOf(part) || (part.role === 'row' ? shownText(part) : ''))
      // "To:" may open the address book, and what isn't quite a button a menu.
      return isAction(part) && part.role !== 'generic' && !/[:：]$/.test(said) ? '' : said
    })
    const named = texts
      .flatMap(text => text.split(/:(?!\d)|\n/))
      // A date or a sum stands in another cell.
      .filter(text => /^\s*[\p{L}\p{N}]/u.test(text) && /\p{L}/u.test(text))
    // Many a label is followed by an explanation.
    const nearest = each === start ? named.at(-1) : undefined
    const group = each.parent.role === 'group' ? each.parent.name : ''
    label = named.findLast(text => !/[.!?](?:\s|$)/.test(text.trim())) ?? nearest ?? group
    label ||= before.map(part => (typeof part === 'string' || !isOffPage(part) ? '' : nameOf(part))).join('')
    // What stands before both, such as the title of the page, is the name of neither.
    if (before.some(part => typeof part !== 'string' && holdsField(part))) break
  }
  return clipText(withoutIcons(label || name || labelOfPair(field)), MAX_LABEL)
}

/** A date has its time in a second field, and only one name stands before both: "From". */
function labelOfPair(field: SnapshotElement): string {
  const isField = ({ role }: SnapshotElement) => FIELD_ROLES.has(role)
  const pair = [...elementsAround(field)].find(each => [...elementsIn(each)].filter(isField).length > 1)
  const [first, second, ...more] = pair ? [...elementsIn(pair)].filter(isField) : []
  const isLong = field.flags.includes('editable') || field.text.includes('\n')
  if (!pair || !first || second !== field || more.length > 0 || isLong) return ''
  const texts = [...elementsIn(pair.parent ?? pair)].flatMap(each => [each.text, ...each.content])
  const name = nameOf(first)
  return texts.some(text => typeof text === 'string' && withoutMark(text) === name) ? name : ''
}

/** Some pages draw a field anew, and keep the one that has its name out of sight. */
function isOffPage({ role, box }: SnapshotElement): boolean {
  return FIELD_ROLES.has(role) && box !== null && box.x + box.width < 0
}

/** Whether the other rows of a table have a field of the same name. */
function isInEachRow(field: SnapshotElement): boolean {
  const row = [...elementsAround(field)].find(({ role }) => role === 'row')
  const rows = (row?.parent?.content ?? []).filter(part => typeof part !== 'string')
  const has = (each: SnapshotElement) =>
    [...elementsIn(each)].some(({ role, name }) => role === field.role && name === field.name)
  return rows.some(each => each !== row && has(each))
}

function isHintOnly({ role, content }: SnapshotElement): boolean {
  return role === 'generic' && content.length === 0
}

/** Many a form is a table with the name of each field in the head of its row. */
function headOfRow(field: SnapshotElement): string {
  const cell = [...elementsAround(field)].find(isDataCell)
  const [head] = cell?.parent?.content ?? []
  return typeof head === 'object' && head.role === 'rowheader' ? rowName(head) : ''
}

/** "YYYY-MM-DD" tells how to write, and not what. */
const FORMAT = /^(?=.*[dmyh]{2})[dmyhs\W]+$/i

/** A single button beside a label may open the address book. */
const MIN_TOOLS = 2

function countActions(element: SnapshotElement): number {
  return [element, ...elementsIn(element)].filter(({ role }) => role === 'button' || role === 'link').length
}

export function holdsField(element: SnapshotElement): boolean {
  return [element, ...elementsIn(element)].some(({ role }) => FIELD_ROLES.has(role))
}

/** Many a list to choose from keeps its value also in a field that nobody sees. */
export function isHidden({ flags }: SnapshotElement): boolean {
  return flags.includes('aria-hidden')
}

function nameOf(element: SnapshotElement): string {
  return withoutMark(withoutDrawnSigns(withoutIcons(withoutHelp(element))))
}

/** Many a label holds a picture that leads to an explanation: "Collation Documentation". */
function withoutHelp(field: SnapshotElement): string {
  const { name } = field
  const isOther = (each: SnapshotElement) => each !== field && FIELD_ROLES.has(each.role)
  if (!FIELD_ROLES.has(field.role) || !name.includes(' ')) return name
  for (const around of elementsAround(field)) {
    for (const each of elementsIn(around)) {
      if (isOther(each)) return name
      const isHelp = each.role === 'img' && each.parent?.role === 'link' && name.endsWith(` ${each.name}`)
      if (isHelp) return name.slice(0, -each.name.length).trim()
    }
  }
  return name
}

/** "Name: *" and "* Name" are called "Name". */
export function withoutMark(label: string): string {
  return label.replace(/^\*\s+/, '').replace(/(?<![\s*:：])[\s*:：]+$/, '')
}
