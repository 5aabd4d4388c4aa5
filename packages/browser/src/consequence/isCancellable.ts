import { partOf } from '../session/partsAround.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, isDialog } from '../session/surroundings.ts'
import { labelOf } from './fields.ts'
import { normalizeLabel } from './phrases.ts'
import { LEAVES } from './words/index.ts'

/**
 * Whether what is entered somewhere waits for the buttons of its dialog, since one of them is "Cancel". Where there is nothing
 * else to press, closing the dialog may save it.
 */
export function isCancellable(element: SnapshotElement): boolean {
  const dialog = elementsAround(element).find(isDialog)
  const names = dialog ? partOf(dialog).actions.map(each => normalizeLabel(labelOf(each))) : []
  return names.some(LEAVES) && !names.every(LEAVES)
}
