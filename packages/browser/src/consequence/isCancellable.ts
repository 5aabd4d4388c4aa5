import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import { elementsAround, isDialog, partOf } from '../session/surroundings.ts'
import { labelOf } from './fields.ts'
import { normalizeLabel } from './phrases.ts'
import { LEAVES } from './words/index.ts'

/** Whether what is entered somewhere waits for the buttons of its dialog, since one of them is "Cancel". */
export function isCancellable(element: SnapshotElement): boolean {
  const dialog = [...elementsAround(element)].find(isDialog)
  return dialog !== undefined && partOf(dialog).actions.some(each => LEAVES(normalizeLabel(labelOf(each))))
}
