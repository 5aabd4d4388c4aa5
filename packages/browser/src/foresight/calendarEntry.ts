import { isDateWord } from '../consequence/dates.ts'
import { labelOf } from '../consequence/fields.ts'
import { tableAround } from '../session/cells.ts'
import { rowText } from '../session/rowText.ts'
import { isAction, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, partsIn } from '../session/surroundings.ts'
import { headRow, labelOfCell } from './tablePlace.ts'

/** A working week. */
const MIN_DAYS = 5

/**
 * In a calendar, a row holds what happens on several days. A button there works on the widest part of its cell that has no
 * other such button, and says something.
 */
export function calendarEntry(pressed: SnapshotElement, row: SnapshotElement): SnapshotElement | undefined {
  const around = elementsAround(pressed)
  const table = tableAround(row)
  if (row.role !== 'row' || !table || !hasDays(table)) return undefined
  const speaking = around.slice(0, around.indexOf(row)).filter(each => rowText(each, pressed) !== '')
  const isAlone = (each: SnapshotElement) =>
    !elementsIn(each).some(
      other => other !== pressed && isAction(other) && labelOf(other) === labelOf(pressed),
    )
  return speaking.findLast(isAlone) ?? speaking[0]
}

/** The day of a calendar on which an element stands: "Tuesday, 26 Choir practice". */
export function dayAround(element: SnapshotElement): string {
  const cell = elementsAround(element).find(({ role }) => /^(?:grid)?cell$/.test(role))
  const table = tableAround(element)
  return cell && table && hasDays(table) ? labelOfCell(cell) : ''
}

function hasDays(table: SnapshotElement): boolean {
  const heads = partsIn(headRow(table))
  return (
    heads.filter(head => (labelOf(head) || shownText(head)).split(/[^\p{L}\p{M}]+/u).some(isDateWord))
      .length >= MIN_DAYS
  )
}
