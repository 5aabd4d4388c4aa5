import type { SnapshotElement } from './ariaSnapshot.ts'
import type { KnownEntry } from './Entries.ts'
import { elementsAround, isDialog } from './surroundings.ts'

/** Whether something was entered in the dialog that an element stands in, on whichever of its tabs. */
export function isOfSameDialog({ around = [], box }: KnownEntry, element: SnapshotElement): boolean {
  const dialog = isDialog(element) ? element : [...elementsAround(element)].find(isDialog)
  const places = box ? [...elementsAround(box)].map(({ ref }) => ref) : around
  return dialog !== undefined && dialog.ref !== '' && places.includes(dialog.ref)
}
