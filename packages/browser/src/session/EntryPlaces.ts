import type { KnownEntry } from './Entries.ts'
import type { Opening } from './Opening.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsAround } from './surroundings.ts'

/** As far as a row reaches around the field in one of its cells. */
const MAX_IN_ROW = 4

/** Where one writes on a page, and whether that is for something new. */
export class EntryPlaces {
  /** Where something new was last written, such as a row that a button added, by reference. */
  #newPart: string | undefined

  placeOf(
    field: SnapshotElement,
    openingOf: (element: SnapshotElement) => Opening | undefined,
  ): Pick<KnownEntry, 'around' | 'isForNew'> {
    const outer = elementsAround(field).filter(({ ref }) => ref !== '')
    const openings = [field, ...outer.slice(0, MAX_IN_ROW)].map(openingOf)
    const opening = openings.find(each => each?.isForNew)
    if (opening && !opening.isWholePage) this.#newPart = opening.part.ref
    // Many a cell of a new row is a field only while one writes there.
    const isForNew = opening !== undefined || outer.some(({ ref }) => ref === this.#newPart)
    return { around: outer.map(({ ref }) => ref), isForNew }
  }
}
