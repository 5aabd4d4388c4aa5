import { isEditable } from '../consequence/fields.ts'
import type { KnownEntry } from './Entries.ts'
import type { Opening, Press } from './Opening.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from './surroundings.ts'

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

/** Whether a box stands in a dialog that has yet to be saved itself, since the pressed button only saves another one above that. */
export function isBelow(box: SnapshotElement | undefined, { element, reading }: Press): boolean {
  const own = element && elementsAround(element).find(isDialog)
  const below = box && elementsAround(box).find(isDialog)
  if (!own || !below || !reading.elements.has(below.ref) || !elementsIn(own).some(isEditable)) return false
  return ![own, ...elementsAround(own)].some(({ ref }) => ref === below.ref)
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
