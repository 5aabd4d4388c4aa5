import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { isTicked, labelOf } from '../consequence/fields.ts'
import { tableRowOf } from '../session/cells.ts'
import { rowAround } from '../session/rows.ts'
import { BETWEEN, isSaidBy, rowText } from '../session/rowText.ts'
import {
  isAction,
  isField,
  isUnseen,
  type SnapshotElement,
  shownText,
  withoutIcons,
} from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, partsIn } from '../session/surroundings.ts'
import { clipText } from '../tools/browserTool.ts'
import { columnAbove } from './columnAbove.ts'
import { holdsChips, textBeside } from './fieldContent.ts'
import { MAX_LABEL, nameOf, plainestOf, withoutMark } from './fieldName.ts'
import { holdsField, isDataCell, placeInTable, rowName } from './tablePlace.ts'

/** In a table of rights, a box is called what its row and its column are. */
export function labelOfBox(box: SnapshotElement): string {
  const name = withoutHelp(box)
  const place = placeInTable(box)
  // "( ) Company ( ) Person" in one cell are no rights of anybody.
  const behind = place && !name ? textBehind(box) : ''
  if (behind) return behind
  if (!place) return name || cellsBehind(box) || nameOfRow(box) || textBehind(box) || labelOfField(box)
  // Many a box is called all that its row says.
  const isCalledLikeRow = place.row !== '' && `${name} `.startsWith(`${place.row.replaceAll(BETWEEN, ' ')} `)
  if (isCalledLikeRow) return place.row
  // Its row may explain that name.
  if (name && `${place.row} `.startsWith(`${name} `)) return name
  return [place.row, (!isDataCell(box) && name) || place.column].filter(Boolean).join(': ')
}

/** What is pressed to tick a box may hold a paragraph, too, that explains it. */
function withoutHelp(box: SnapshotElement): string {
  const name = nameOf(box)
  const help = partsIn(box.parent).find(
    each => each.role === 'paragraph' && name.endsWith(` ${shownText(each)}`),
  )
  return help ? name.slice(0, -shownText(help).length).trim() : name
}

/** What stands behind a switch in a row that is called something may be what it is set to: "On", "30". */
function nameOfRow(box: SnapshotElement): string {
  const row = rowAround(box)
  const inside = row ? elementsIn(row) : []
  if (!row || inside.filter(isTicked).length > 1) return ''
  const before = inside.slice(0, inside.indexOf(box)).flatMap(each => [shownText(each), labelOf(each)])
  const [first = '', ...more] = rowText(row, box).split(BETWEEN)
  const names = before.includes(first) ? [first, ...more.filter(text => before.includes(text))] : []
  return clipText(plainestOf(names) ?? '', MAX_LABEL)
}

/** In a table that a page draws itself, a box stands before the cells of its row: a day, a name, a sum. */
export function cellsBehind(box: SnapshotElement): string {
  const beside = box.parent?.content ?? []
  const cells = beside.slice(beside.indexOf(box) + 1)
  const isCell = (part: string | SnapshotElement) =>
    typeof part === 'string' || (part.role === 'generic' && !isAction(part) && !holdsField(part))
  // A hint may stand behind the label of a box, but not of one that is drawn.
  const least = box.flags.includes('tick-box') ? MIN_CELLS - 1 : MIN_CELLS
  if (cells.length < least || !cells.every(isCell)) return ''
  const texts = cells.map(part => (typeof part === 'string' ? part : part.name || shownText(part, MAX_LABEL)))
  return clipText(texts.filter(Boolean).join(BETWEEN), MAX_LABEL)
}

const MIN_CELLS = 3

/** Many a page draws its boxes as icons, and puts what they are for behind them. */
function textBehind(box: SnapshotElement): string {
  const beside = box.parent?.content ?? []
  const next = beside[beside.indexOf(box) + 1]
  const isText = typeof next === 'object' && next.role === 'generic' && !isAction(next) && !holdsField(next)
  const said = typeof next === 'string' ? next : isText ? shownText(next, MAX_LABEL) : ''
  return clipText(withoutDrawnSigns(withoutIcons(said)), MAX_LABEL)
}

/** Where several things are changed at once, a box before each field says whether that is changed, too. */
export function labelOfBoxBefore({ parent }: SnapshotElement): string {
  const [before, field, ...more] = parent?.content ?? []
  if (typeof before !== 'object' || typeof field !== 'object' || more.length > 0) return ''
  const [box, ...others] = elementsIn(before).filter(isField)
  return box && isTicked(box) && others.length === 0 ? nameOf(box) || textBehind(box) : ''
}

/** Some fields have their name only as a text before them. */
export function labelOfField(field: SnapshotElement): string {
  const place = placeInTable(field)
  const name = nameOf(field)
  const own = FORMAT.test(name) || holdsChips(field) || isExample(field) ? '' : name
  let label =
    (own && place?.row && isInEachRow(field) && !isSaidBy(own, place.row) ? `${place.row}: ${own}` : own) ||
    (place?.column
      ? [place.row, place.row && VALUE.test(place.column) ? '' : place.column].filter(Boolean).join(': ')
      : headOfRow(field) || columnAbove(field))
  const start = textBeside(field) && field.parent ? field.parent : field
  for (let each = start; !label && each.parent; each = each.parent) {
    const { content } = each.parent
    const before = content.slice(0, content.indexOf(each))
    // What stands before another field or several buttons is about those.
    const isAnothers = (part: SnapshotElement) =>
      (holdsField(part) && !isSliderOf(part, field)) ||
      // In a heading, they lead to explanations.
      (part.role !== 'heading' && countActions(part) >= MIN_TOOLS)
    const last = before.findLastIndex(part => typeof part !== 'string' && isAnothers(part))
    const texts = before.slice(last + 1).map(part => {
      if (typeof part === 'string') return part
      // A hint that only shows under the mouse names at most the field right beside it.
      if (part.role === 'listitem' || isUnseen(part) || (each !== start && isHintOnly(part))) return ''
      // The name may be a link to what it means, in a row of its own.
      const isWhole = part.role === 'row' || isWithBold(part)
      const said = withoutDrawnSigns((isWhole && shownText(part)) || labelOf(part))
      if (before.some(box => typeof box !== 'string' && isTicked(box) && labelOf(box) === said)) return ''
      // "To:" may open the address book, and what isn't quite a button a menu.
      return isAction(part) && part.role !== 'generic' && !/[:：]$/.test(said) ? '' : said
    })
    const named = texts
      .flatMap(text => text.split(/:(?!\d)|\n/))
      // A date or a sum stands in another cell.
      .filter(text => /^\s*[\p{L}\p{N}]/u.test(text) && /\p{L}/u.test(text) && !TELLS_WHEN.test(text))
    // Many a label is followed by an explanation.
    const nearest = each === start ? named.at(-1) : undefined
    const group = each.parent.role === 'group' ? each.parent.name : ''
    label = named.findLast(text => !/[.!?](?:\s|$)/.test(text.trim())) ?? nearest ?? group
    label ||= before.map(part => (typeof part === 'string' || !isOffPage(part) ? '' : nameOf(part))).join('')
    label ||= labelOfBoxBefore(each)
    // What stands before both, such as the title of the page, is the name of neither.
    if (before.some(part => typeof part !== 'string' && holdsField(part))) break
  }
  // Where several sentences lead to a field, the last one tells what is to be entered there.
  const max = /[.!?]\s+\p{Lu}[^.!?]*$/u.test(label) ? MAX_SENTENCES : MAX_LABEL
  return clipText(withoutIcons(label || name || labelOfPair(field) || labelBelow(field)), max)
}

const MAX_SENTENCES = 160

/** Whether some words or a sum in a text stand out: "a balance of **154.02**". */
function isWithBold({ name, content }: SnapshotElement): boolean {
  const isBold = (part: string | SnapshotElement) =>
    typeof part !== 'string' && /^(?:strong|emphasis)$/.test(part.role)
  return name === '' && content.some(part => typeof part === 'string') && content.some(isBold)
}

/** Both set the same number. */
function isSliderOf({ role, name }: SnapshotElement, field: SnapshotElement): boolean {
  return role === 'slider' && name === '' && field.role === 'spinbutton'
}

/** An empty field may only show what counts until something is entered there: what another one holds. */
function isExample(field: SnapshotElement): boolean {
  const { name } = field
  const around = name ? withNextField(field) : undefined
  return around !== undefined && elementsIn(around).some(each => isField(each) && each.text === name)
}

function withNextField(field: SnapshotElement): SnapshotElement | undefined {
  return elementsAround(field).find(each => elementsIn(each).filter(isField).length > 1)
}

/** A date has its time in a second field, and only one name stands before both: "From". */
function labelOfPair(field: SnapshotElement): string {
  const pair = withNextField(field)
  const [first, second, ...more] = pair ? elementsIn(pair).filter(isField) : []
  const isTall = (field.box?.height ?? 0) > 2 * (first?.box?.height ?? Number.POSITIVE_INFINITY)
  const isLong = isTall || field.flags.includes('editable') || field.text.includes('\n')
  if (!pair || !first || isTicked(first) || second !== field || more.length > 0 || isLong) return ''
  const texts = elementsIn(pair.parent ?? pair).flatMap(each => [each.text, ...each.content])
  const name = nameOf(first)
  return texts.some(text => typeof text === 'string' && withoutMark(text) === name) ? name : ''
}

/** Some pages draw a field anew, and keep the one that has its name out of sight. */
function isOffPage({ role, box }: SnapshotElement): boolean {
  return isField({ role }) && box !== null && box.x + box.width < 0
}

/** Some pages write below each field what it is for, and nothing else beside it. */
function labelBelow(field: SnapshotElement): string {
  for (const each of [field, field.parent]) {
    const [, below, ...more] = partsIn(each?.parent)
    if (below?.role === 'paragraph' && more.length === 0) return shownText(below)
  }
  return ''
}

/** Whether the other rows of a table have a field of the same name. */
function isInEachRow(field: SnapshotElement): boolean {
  const row = tableRowOf(field)
  const rows = partsIn(row?.parent)
  const has = (each: SnapshotElement) =>
    elementsIn(each).some(({ role, name }) => role === field.role && name === field.name)
  return rows.some(each => each !== row && has(each))
}

function isHintOnly({ role, content }: SnapshotElement): boolean {
  return role === 'generic' && content.length === 0
}

/** Many a form is a table with the name of each field in the head of its row. */
function headOfRow(field: SnapshotElement): string {
  const cell = elementsAround(field).find(isDataCell)
  const parts = partsIn(cell?.parent)
  // Another field may stand before it, with a head of its own.
  const head = parts.slice(0, cell && parts.indexOf(cell)).findLast(({ role }) => role === 'rowheader')
  return head ? withoutMark(rowName(head)) : ''
}

/** "YYYY-MM-DD" and "Select an item..." tell how to fill a field in, and not what it is for. */
const FORMAT = /^(?=.*[dmyh]{2})[dmyhs\W]+$|(?:…|\.{3})$/i

/** "Draft saved on 2027/01/02 07:24" */
const TELLS_WHEN = /\d[-./]\d+[-./]\d+,?\s+\d+:\d\d/

/** Says nothing of a field whose row has a name. */
const VALUE = /^(?:value|wert|valeur|valor|valore|waarde|wartość|значение|τιμή|değer|值|値)$/i

/** A single button beside a label may open the address book. */
const MIN_TOOLS = 2

function countActions(element: SnapshotElement): number {
  return [element, ...elementsIn(element)].filter(({ role }) => role === 'button' || role === 'link').length
}
