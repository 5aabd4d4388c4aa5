import { deedsOf } from '../consequence/commands.ts'
import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { isCredentialField, isEditable, labelOf } from '../consequence/fields.ts'
import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import { isAbove } from '../session/Box.ts'
import { tableAround } from '../session/cells.ts'
import { countEach } from '../session/countEach.ts'
import type { Opening } from '../session/Opening.ts'
import { oncePerElement } from '../session/oncePerElement.ts'
import { BETWEEN } from '../session/rowText.ts'
import {
  isControl,
  isField,
  type SnapshotElement,
  shownText,
  withoutIcons,
} from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, partsIn } from '../session/surroundings.ts'
import { clipText } from '../tools/browserTool.ts'
import { MAX_LABEL } from './fieldName.ts'

interface TablePlace {
  readonly row: string
  readonly column: string
}

/** By what people find something in a table. */
export function placeInTable(element: SnapshotElement): TablePlace | undefined {
  const cell = [element, ...elementsAround(element)].find(isDataCell)
  const row = cell?.parent
  const rows = row && tableAround(row)
  if (!cell || !row || !rows) return undefined
  const heads = headRow(rows)
  // It only lays out what stands side by side.
  if (!heads && rowsIn(rows).length === 1) return undefined
  const name = nameOfRow(row, cell, element)
  const all = heads ? [heads, ...headsBelow(heads, row, rowsIn(rows), name)] : []
  const columns = all.map(each => {
    const head = headAbove(cell, row, each)
    // A box there selects all rows.
    return head && !holdsField(head) ? withoutDrawnSigns(labelOf(head) || shownText(head)) : ''
  })
  return { row: name, column: [...new Set(columns)].filter(Boolean).join(': ') }
}

/** Where one head stands above several cells, "Everyone", the row below it tells them apart: "read", "write". */
function headsBelow(
  heads: SnapshotElement,
  row: SnapshotElement,
  rows: readonly SnapshotElement[],
  name: string,
): readonly SnapshotElement[] {
  const below = rows[rows.indexOf(heads) + 1]
  const isLonger = below !== undefined && partsIn(below).length > partsIn(heads).length
  if (!isLonger || below === row || elementsIn(below).some(isControl)) return []
  return name === '' || below.content.every(isColumnHead) ? [below] : []
}

/** One head may stand above several cells, such as those with the buttons of a row. */
function headAbove(cell: SnapshotElement, row: SnapshotElement, heads: SnapshotElement) {
  const { box } = cell
  const all = partsIn(heads)
  const above = box && all.find(head => head.box && isAbove(head.box, box))
  return above || all[partsIn(row).indexOf(cell)]
}

/** The heads of rows and columns are none. */
export function isDataCell({ role }: SnapshotElement): boolean {
  return role === 'cell' || role === 'gridcell'
}

/** What the head of its table calls a field. */
export function columnOf(field: SnapshotElement): string {
  return placeInTable(field)?.column ?? ''
}

/** Many a page writes in a cell by a field that it lays over it: what the column of the cell is called whose press opened it. */
export function columnPressed(opening: Opening | undefined): string {
  const cell = opening?.press.element
  return cell && isDataCell(cell) ? columnOf(cell) : ''
}

/** What tells the row of a cell from others, unless it is that cell. */
function nameOfRow(row: SnapshotElement, cell: SnapshotElement, element: SnapshotElement): string {
  const cells = partsIn(row).filter(each => !holdsDeed(each))
  const heads = cells.filter(isHeadOfRow)
  // "Currency | USD | Start | 10 May": each head names what stands behind it.
  if (heads.length > 1) {
    const near = heads.findLast(head => cells.indexOf(head) < cells.indexOf(cell))
    if (near) return rowName(near).replace(/\s*[:：]$/, '')
  }
  const [start] = cells
  const [first = start, second] = cells.filter(each => each !== cell && saysSomething(each))
  if (first && !holdsField(first) && !(isInAll(row, first) && nameFieldIn(row))) {
    if (first === cell) return ''
    const name = rowName(first).replace(/\s*[:：]$/, '')
    const more = second && cells[cells.indexOf(first) + 1] === second ? rowName(second) : ''
    // A number says little by itself, and "Table" may be the kind of several rights.
    const isVague = /^\d+$/.test(name) || namesSeveral(row, rowName(first))
    return isVague && /\p{L}/u.test(more) ? [name, more].join(BETWEEN) : name
  }
  const field = nameFieldIn(row)
  return field && ![element, ...elementsIn(element)].includes(field) ? clipText(field.text, MAX_LABEL) : ''
}

/** "Drag to reorder", as all rows begin. */
function isInAll({ parent }: SnapshotElement, cell: SnapshotElement): boolean {
  const starts = parent ? startsIn(parent) : undefined
  return starts?.size === 1 && (starts.get(rowName(cell)) ?? 0) > 1
}

function isHeadOfRow(cell: SnapshotElement): boolean {
  return cell.role === 'rowheader' && !holdsField(cell) && rowName(cell) !== ''
}

/** "Delete" before the fields of a row is no name of it, be it a link. */
function holdsDeed(cell: SnapshotElement): boolean {
  const links = elementsIn(cell).filter(({ role }) => role === 'link')
  return links.some(link => {
    const label = labelOf(link) || shownText(link)
    return label === rowName(cell) && deedsOf(label.toLowerCase()).some(({ cls }) => cls === 'delete')
  })
}

function saysSomething(cell: SnapshotElement): boolean {
  // "15 | Hall on 19 March | done" may lead to the ticket by each of the first two.
  const isDeed = (each: SnapshotElement) => isControl(each) && !leadsToThing(each)
  return (cell.role === 'rowheader' || !elementsIn(cell).some(isDeed)) && rowName(cell) !== ''
}

function leadsToThing(link: SnapshotElement): boolean {
  return (
    link.role === 'link' &&
    link.url !== null &&
    !link.flags.includes('acts') &&
    !isHarmlessName(labelOf(link))
  )
}

function namesSeveral({ parent }: SnapshotElement, name: string): boolean {
  return parent !== null && (startsIn(parent).get(name) ?? 0) > 1
}

/** How many rows of a table begin with each name. */
const startsIn = oncePerElement(rows =>
  countEach(partsIn(rows).map(row => partsIn(row).filter(saysSomething).slice(0, 1).map(rowName))),
)

/**
 * Among several rows to write in, each is known by the first words written there, unless it has a head. In a single one, they
 * are no name yet.
 */
export function nameFieldIn(row: SnapshotElement): SnapshotElement | undefined {
  const cells = partsIn(row).filter(each => !holdsDeed(each) && !isInAll(row, each))
  // "town | varchar(40) | Sund": what stands before the texts tells what they are.
  const isOfBoxes = (each: SnapshotElement) => holdsField(each) && !elementsIn(each).some(isEditable)
  const start = cells.find(each => !isOfBoxes(each))
  const isCalled =
    start !== undefined && isDataCell(start) && !holdsField(start) && /\p{L}/u.test(rowName(start))
  if (cells.some(isHeadOfRow) || isCalled) return undefined
  const isWritten = (part: string | SnapshotElement) =>
    typeof part !== 'string' && part !== row && part.role === row.role && elementsIn(part).some(isEditable)
  if (!row.parent?.content.some(isWritten)) return undefined
  const fields = elementsIn(row).filter(field => isEditable(field) && !isCredentialField(field))
  return fields.find(({ text }) => /\p{L}/u.test(text))
}

/** The row that names the columns of a table. Where the rest is scrolled below it, it is a table of its own. */
export const headRow = oncePerElement((table): SnapshotElement | undefined => {
  const heads = rowsIn(table).filter(row => row.content.some(isColumnHead) && !isFormRow(row))
  // Many a row of sums is made of heads, too.
  const [own] = heads.toSorted((a, b) => namesIn(b) - namesIn(a))
  if (own) return own
  const [first, ...groups] = partsIn(table)
  const [head, ...others] = first?.role === 'rowgroup' ? rowsIn(first) : []
  // Some programs make only the first of its cells a head.
  if (head && others.length === 0 && groups.length > 0 && isHeadRow(head)) return head
  const beside = table.parent?.content ?? []
  const before = beside[beside.indexOf(table) - 1]
  const [only, ...more] = typeof before === 'object' && before.role === 'table' ? rowsIn(before) : []
  return more.length === 0 ? only : undefined
})

/** The rows of a table itself. Old pages lay out all that they show in tables, one in the other. */
const rowsIn = oncePerElement((table): readonly SnapshotElement[] =>
  partsIn(table).flatMap(part => (part.role === 'row' ? part : part.role === 'table' ? [] : rowsIn(part))),
)

/** What a cell is called in a calendar or a plan: "Wednesday, 13". */
export function labelOfCell(cell: SnapshotElement): string {
  return [placeInTable(cell)?.column, rowName(cell)].filter(Boolean).join(', ')
}

/** A form may have a field's name in a head beside it. A box among the heads of columns selects all rows. */
function isFormRow({ content }: SnapshotElement): boolean {
  const cells = partsIn({ content }).filter(isDataCell)
  const fields = cells.flatMap(cell => elementsIn(cell)).filter(isField)
  const isBoxAlone = fields.length === 1 && content.filter(isColumnHead).length === 1
  return fields.length > 1 || isBoxAlone || fields.some(({ role }) => role !== 'checkbox')
}

function isHeadRow({ content }: SnapshotElement): boolean {
  const [first, ...others] = partsIn({ content })
  return first?.role === 'rowheader' && others.every(cell => !elementsIn(cell).some(isEditable))
}

function isColumnHead(part: string | SnapshotElement): boolean {
  return typeof part !== 'string' && part.role === 'columnheader'
}

function namesIn({ content }: SnapshotElement): number {
  return content.filter(part => typeof part !== 'string' && /\p{L}/u.test(labelOf(part) || shownText(part)))
    .length
}

export function rowName(cell: SnapshotElement): string {
  return clipText(withoutIcons(labelOf(cell) || shownText(cell)), MAX_LABEL)
}

export function holdsField(element: SnapshotElement): boolean {
  return [element, ...elementsIn(element)].some(isField)
}
