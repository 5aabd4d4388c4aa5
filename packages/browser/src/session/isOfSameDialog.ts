import type { KnownEntry } from './Entries.ts'
import type { Opening } from './Opening.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsAround, isDialog } from './surroundings.ts'

/** Whether something was entered in the dialog that an element stands in, on whichever of its tabs. It may be a mere box that opened. */
export function isOfSameDialog(
  { around = [], box }: KnownEntry,
  element: SnapshotElement,
  opening?: Opening,
): boolean {
  const places = box ? refsAround(box) : around
  const opened = opening?.isWholePage === false && opening.part.ref !== '' ? [opening.part.ref] : []
  return [...refsOfDialog(element), ...opened].some(ref => places.includes(ref))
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
