import type { KnownEntry } from './Entries.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsAround, isDialog } from './surroundings.ts'

/** Whether something was entered in the dialog that an element stands in, on whichever of its tabs. */
export function isOfSameDialog({ around = [], box }: KnownEntry, element: SnapshotElement): boolean {
  const places = box ? refsAround(box) : around
  return refsOfDialog(element).some(ref => places.includes(ref))
}

export function isInSameDialog(one: SnapshotElement, other: SnapshotElement): boolean {
  const places = refsAround(one)
  return refsOfDialog(other).some(ref => places.includes(ref))
}

/** Another that lay over a dialog for a while has left it with another reference, but what stands in it has kept its own. */
function refsOfDialog(element: SnapshotElement): readonly string[] {
  const dialog = isDialog(element) ? element : elementsAround(element).find(isDialog)
  const parts = dialog?.content.flatMap(part => (typeof part === 'string' ? [] : part.ref)) ?? []
  return [dialog?.ref ?? '', ...parts].filter(Boolean)
}

function refsAround(element: SnapshotElement): readonly string[] {
  return elementsAround(element).map(({ ref }) => ref)
}
