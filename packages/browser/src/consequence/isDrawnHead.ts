import type { Box } from '../session/Box.ts'
import { isAction, isField, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'

const MIN_HEADS = 4
const MIN_ROWS = 3
/** As far as a table of boxes reaches around its heads. */
const MAX_LEVELS = 5

/**
 * Whether a button is the head of a column in a table that a page draws of plain boxes, where it sorts: it stands in a row of
 * buttons, and in several rows below them something begins or ends under each.
 */
export function isDrawnHead(button: SnapshotElement): boolean {
  const { box } = button
  if (!box || !isHead(button)) return false
  const around = elementsAround(button).slice(0, MAX_LEVELS)
  const row = around.find(each => headsIn(each, box).length >= MIN_HEADS)
  if (!row || elementsIn(row).some(each => isField(each) && each.role !== 'checkbox')) return false
  const heads = headsIn(row, box)
  const levels = [row, ...elementsAround(row)].slice(0, MAX_LEVELS)
  return levels.some(level => {
    const below = elementsIn(level)
      .flatMap(each => each.box ?? [])
      .filter(({ y }) => y > box.y + box.height)
    // Sums and their head stand at the right of their column.
    const isUnder = (head: Box) => (each: Box) =>
      isNear(each.x, head.x) || isNear(each.x + each.width, head.x + head.width)
    const rowsUnder = (head: Box) => new Set(below.filter(isUnder(head)).map(({ y }) => y)).size
    const isAbove = (head: Box) => rowsUnder(head) >= MIN_ROWS
    return isAbove(box) && heads.filter(isAbove).length >= MIN_HEADS
  })
}

function headsIn(row: SnapshotElement, { y }: Box): readonly Box[] {
  return elementsIn(row)
    .filter(isHead)
    .flatMap(({ box }) => (box && isNear(box.y, y) ? box : []))
}

function isHead(element: SnapshotElement): boolean {
  return isAction(element) && /\p{L}/u.test(element.name || shownText(element))
}

function isNear(one: number, other: number): boolean {
  return Math.abs(one - other) <= 2
}
