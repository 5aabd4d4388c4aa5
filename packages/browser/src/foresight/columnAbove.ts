import { labelOf } from '../consequence/fields.ts'
import { FIELD_ROLES, isTab, type SnapshotElement, shownText } from '../session/ariaSnapshot.ts'
import { type Box, isAbove } from '../session/Box.ts'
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
    const head = headsAbove(row, row.box)?.find(each => each.box && isAbove(each.box, box))
    if (head) return textOf(head)
  }
  return ''
}

function headsAbove(row: SnapshotElement, box: Box): readonly SnapshotElement[] | undefined {
  const levels = [row, ...elementsAround(row)].slice(0, MAX_LEVELS)
  const before = levels.flatMap(each => {
    const others = partsOf(each.parent)
    const above = others.slice(0, others.indexOf(each))
    return [above.at(-1), above[0]].flatMap(part => (part ? [part, ...partsOf(part)] : []))
  })
  const heads = before.find(each => isHeadRow(each, box))
  return heads && partsOf(heads)
}

function isHeadRow(element: SnapshotElement, { x, width }: Box): boolean {
  const { box } = element
  if (!box || box.height > MAX_HEIGHT || box.x !== x || box.width !== width) return false
  const heads = partsOf(element)
  // They show other parts of a form.
  if ([...elementsIn(element)].some(isTab)) return false
  return (
    heads.filter(head => head.box && /\p{L}/u.test(textOf(head))).length >= MIN_HEADS &&
    ![...elementsIn(element)].some(({ role }) => FIELD_ROLES.has(role) && role !== 'checkbox')
  )
}

function partsOf(element: SnapshotElement | null | undefined): readonly SnapshotElement[] {
  return (element?.content ?? []).filter(part => typeof part !== 'string')
}

function textOf(element: SnapshotElement): string {
  return labelOf(element) || shownText(element)
}
