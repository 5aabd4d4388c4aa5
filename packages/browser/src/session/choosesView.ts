import { isFilterField, isSearchField, plainNameOf } from '../consequence/fields.ts'
import { APPLY, VIEW } from '../consequence/words/index.ts'
import { type Opening, openersOf, type Press } from './Opening.ts'
import { partsAround } from './partsAround.ts'
import type { SnapshotElement } from './SnapshotElement.ts'

/** Whether a field only chooses what a page shows: it searches, filters, or stands beside "Apply" in what "Filter" opened. */
export function choosesView(field: SnapshotElement, opening: Opening | undefined): boolean {
  if (isSearchField(field) || isFilterField(field)) return true
  const isFilter = ({ element }: Press) => element !== undefined && VIEW(plainNameOf(element))
  const [part] = [...partsAround(field)].filter(({ actions }) => actions.length > 0)
  return (
    openersOf({ opening }).some(isFilter) && part?.actions.some(each => APPLY(plainNameOf(each))) === true
  )
}
