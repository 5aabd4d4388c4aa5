import { labelOf } from '../consequence/fields.ts'
import { FIELD_ROLES, isAction, isTab, type SnapshotElement } from '../session/ariaSnapshot.ts'
import { type Box, isAbove } from '../session/Box.ts'
import { BETWEEN } from '../session/rows.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'

/** A row is no higher. */
const MAX_HEIGHT = 64
const MIN_HEADS = 4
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
    if (heads && head) return nameOfColumn(head, heads)
  }
  return ''
}

/** What a head says, and of several that say the same what stands above that one alone: "January · Budgeted". */
function nameOfColumn(head: SnapshotElement, row: SnapshotElement): string {
  const name = textOf(head)
  const alike = headsIn(row).filter(each => each !== head && textOf(each) === name)
  return [alike.length > 0 ? groupAbove(head, alike, row) : '', name].filter(Boolean).join(BETWEEN)
}

function groupAbove(head: SnapshotElement, alike: readonly SnapshotElement[], row: SnapshotElement): string {
  const isOwn = (element: SnapshotElement) =>
    isOver(element, head) && !alike.some(other => isOver(element, other))
  for (const part of partsBefore(row)) {
    const group = [part, ...elementsIn(part)].find(isOwn)
    const name = group && [group, ...elementsIn(group)].find(each => !isAction(each) && saysWords(each))
    if (name) return textOf(name)
  }
  return ''
}

function headsAbove(row: SnapshotElement, box: Box): SnapshotElement | undefined {
  return partsBefore(row)
    .flatMap(part => [part, ...partsOf(part)])
    .find(each => isHeadRow(each, box))
}

/** What stands before a row or what holds it: the nearest and the first. */
function partsBefore(row: SnapshotElement): readonly SnapshotElement[] {
  return [row, ...elementsAround(row)].slice(0, MAX_LEVELS).flatMap(each => {
    const others = partsOf(each.parent)
    const before = others.slice(0, others.indexOf(each))
    return [before.at(-1), before[0]].flatMap(part => part ?? [])
  })
}

function isHeadRow(element: SnapshotElement, { x, width }: Box): boolean {
  const { box } = element
  if (!box || box.height > MAX_HEIGHT || box.x !== x || box.width !== width) return false
  const heads = headsIn(element)
  // Tabs show other parts of a form.
  const isOther = (each: SnapshotElement) =>
    isTab(each) || (FIELD_ROLES.has(each.role) && each.role !== 'checkbox')
  const isAboveOther = (head: SnapshotElement) => heads.some(each => each !== head && isOver(head, each))
  return heads.length >= MIN_HEADS && !heads.some(isAboveOther) && ![...elementsIn(element)].some(isOther)
}

function isOver({ box }: SnapshotElement, other: SnapshotElement): boolean {
  return box !== null && other.box !== null && isAbove(box, other.box)
}

/** Each head may stand in a box of its own, above the sum of its column. */
function headsIn(row: SnapshotElement): readonly SnapshotElement[] {
  return partsOf(row).flatMap(part => (saysWords(part) ? [part] : headsIn(part)))
}

/** Whether words stand in an element itself, and not only in what it holds. */
function saysWords(element: SnapshotElement): boolean {
  return /\p{L}/u.test(textOf(element))
}

function partsOf(element: SnapshotElement | null | undefined): readonly SnapshotElement[] {
  return (element?.content ?? []).filter(part => typeof part !== 'string')
}

function textOf(element: SnapshotElement): string {
  const own = element.content.find(part => typeof part === 'string' && /\p{L}/u.test(part))
  return typeof own === 'string' ? own : labelOf(element)
}
