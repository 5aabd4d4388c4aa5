import { labelOf } from '../consequence/fields.ts'
import { type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround } from '../session/surroundings.ts'
import { type Details, detail } from './detail.ts'
import { isSelectedRow, looksSelected, selectedAround } from './selectedRows.ts'
import { isDataCell, labelOfCell } from './tablePlace.ts'

/** What is dropped, where it was and where it goes: a mail into a folder, an appointment to another day. */
export function describeMove(moved: SnapshotElement, onto: SnapshotElement, around: Details): Details {
  const holding = [moved, ...elementsAround(moved)]
  const isSelected = holding.some(each => isSelectedRow(each) || looksSelected(each))
  const cell = holding.slice(1).find(isDataCell)
  const nameOf = (element: SnapshotElement) =>
    isDataCell(element) ? labelOfCell(element) : labelOf(element) || shownText(element, 200)
  return [
    ...detail('What is moved', nameOf(moved)),
    ...(cell ? detail('Where from', nameOf(cell)) : around),
    ...detail('Where to', nameOf(onto)),
    // With one of the selected mails, the others go, too.
    ...(isSelected ? detail('Selected', selectedAround(moved, true)) : []),
  ]
}
