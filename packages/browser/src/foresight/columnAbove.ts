import { labelOf } from '../consequence/fields.ts'
import { type Box, isAbove } from '../session/Box.ts'
import { BETWEEN } from '../session/rowText.ts'
import { isAction, isField, isTab, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, partsIn } from '../session/surroundings.ts'

/** A row is no higher. */
const MAX_HEIGHT = 64
const MIN_HEADS = 4
/** As far as the words of a head may stand from the edge of its column. */
const MAX_GAP = 16
/** As far as a table of boxes reaches around one of its rows. */
const MAX_LEVELS = 4

/** What the column of a field is called in a table that a page draws of plain boxes, where only their places tell it. */
export function columnAbove(field: SnapshotElement): string {
  const { box } = field
  if (!box) return ''
  for (const row of elementsAround(field)) {
    if (!row.box) continue
    if (row.box.height > MAX_HEIGHT) return ''
    const heads = headsAbove(row, row.box)
    const head = heads && headsIn(heads).find(each => isOver(each, field))
    // The row above has the same button.
    if (head && isAction(field) && textOf(head) === labelOf(field)) return ''
    if (heads && head) return nameOfColumn(head, heads)
  }
  return ''
}

/** Gives the same for all cells of a page, of which thousands may stand below each other. */
export function readingColumns(): (cell: SnapshotElement) => string {
  const known = new Map<SnapshotElement | undefined, Map<string, string>>()
  return cell => {
    const list = elementsAround(cell).find(({ box }) => box !== null && box.height > MAX_HEIGHT)
    const columns = known.get(list) ?? new Map<string, string>()
    const place = [cell.box?.x, cell.box?.width].join()
    const name = columns.get(place) ?? columnAbove(cell)
    known.set(list, columns.set(place, name))
    return name
  }
}

/** What a head says, with what stands above it and not above all others: "January · Budgeted". */
function nameOfColumn(head: SnapshotElement, row: SnapshotElement): string {
  return [groupAbove(head, headsIn(row), row), textOf(head)].filter(Boolean).join(BETWEEN)
}

function groupAbove(head: SnapshotElement, heads: readonly SnapshotElement[], row: SnapshotElement): string {
  const alike = heads.filter(each => each !== head && textOf(each) === textOf(head))
  const isOwn = (element: SnapshotElement) =>
    isOver(element, head) &&
    !alike.some(other => isOver(element, other)) &&
    (alike.length > 0 || fitsSome(element, heads))
  for (const part of partsBefore(row)) {
    const group = [part, ...elementsIn(part)].find(isOwn)
    // Other months may be there, too, beside what shows.
    const isName = (each: SnapshotElement) =>
      !isAction(each) && saysWords(each) && isOver(each, group ?? each)
    const names = group ? [group, ...elementsIn(group)].filter(isName) : []
    // A strip of months that can be moved also holds the one before those that show.
    const name = names.find(each => isOver(each, head)) ?? names[0]
    if (name) return textOf(name)
  }
  return ''
}

/** Whether something reaches over several heads of a row, but not all, from the start of the first to the end of the last. */
function fitsSome(element: SnapshotElement, heads: readonly SnapshotElement[]): boolean {
  const { box } = element
  const below = heads.filter(head => isOver(element, head)).flatMap(head => head.box ?? [])
  if (!box || below.length < 2 || below.length === heads.length) return false
  const start = Math.min(...below.map(({ x }) => x))
  const end = Math.max(...below.map(({ x, width }) => x + width))
  // The title of a page may happen to be as wide.
  const isNear = Math.min(...below.map(({ y }) => y)) - (box.y + box.height) <= MAX_HEIGHT
  return isNear && Math.abs(start - box.x) <= MAX_GAP && Math.abs(box.x + box.width - end) <= MAX_GAP
}

function headsAbove(row: SnapshotElement, box: Box): SnapshotElement | undefined {
  // Below a table, another heading begins something else.
  const isBetween = (part: SnapshotElement) => {
    const beside = partsIn(part.parent)
    return beside
      .slice(beside.indexOf(part) + 1)
      .some(each => each.role === 'heading' && each.box !== null && each.box.y < box.y)
  }
  return partsBefore(row)
    .filter(part => !isBetween(part))
    .flatMap(part => [part, ...partsIn(part)])
    .find(each => isHeadRow(each, box) && !hasButtonsOf(row, each))
}

/** Each row of a table has the same buttons, and none of them is above the others. */
function hasButtonsOf(row: SnapshotElement, other: SnapshotElement): boolean {
  const namesIn = (each: SnapshotElement) =>
    elementsIn(each).flatMap(({ role, name }) => (role === 'button' && name ? name : []))
  const names = new Set(namesIn(other))
  return namesIn(row).some(name => names.has(name))
}

/** What stands before a row or what holds it: the nearest and the first. */
function partsBefore(row: SnapshotElement): readonly SnapshotElement[] {
  return [row, ...elementsAround(row)].slice(0, MAX_LEVELS).flatMap(each => {
    const others = partsIn(each.parent)
    const before = others.slice(0, others.indexOf(each))
    return [before.at(-1), before[0]].flatMap(part => part ?? [])
  })
}

function isHeadRow(element: SnapshotElement, { x, width }: Box): boolean {
  const { box } = element
  if (!box || box.height > MAX_HEIGHT || box.x !== x || box.width !== width) return false
  const heads = headsIn(element)
  // Tabs show other parts of a form.
  const isOther = (each: SnapshotElement) => isTab(each) || (isField(each) && each.role !== 'checkbox')
  // A day or a sum alone stands in a row of the table itself.
  const isNumber = (part: SnapshotElement) => /^[^\p{L}]*\d[^\p{L}]*$/u.test(shownText(part) || part.name)
  const isAboveOther = (head: SnapshotElement) => heads.some(each => each !== head && isOver(head, each))
  return (
    heads.length >= MIN_HEADS &&
    !heads.some(isAboveOther) &&
    !elementsIn(element).some(isOther) &&
    !partsIn(element).some(isNumber)
  )
}

function isOver({ box }: SnapshotElement, other: SnapshotElement): boolean {
  return box !== null && other.box !== null && isAbove(box, other.box)
}

/** Each head may stand in a box of its own, above the sum of its column. */
function headsIn(row: SnapshotElement): readonly SnapshotElement[] {
  return partsIn(row).flatMap(part => (saysWords(part) ? [part] : headsIn(part)))
}

/** Whether words stand in an element itself, and not only in what it holds. */
function saysWords(element: SnapshotElement): boolean {
  return /\p{L}/u.test(textOf(element))
}

function textOf(element: SnapshotElement): string {
  const own = element.content.find(part => typeof part === 'string' && /\p{L}/u.test(part))
  return typeof own === 'string' ? own : labelOf(element)
}
