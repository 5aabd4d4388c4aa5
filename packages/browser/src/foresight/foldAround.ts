import { labelOf } from '../consequence/fields.ts'
import { isTab, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'
import { clipText } from '../tools/browserTool.ts'
import { MAX_LABEL } from './fieldName.ts'

/** The name of the part that an element stands in, if that folds within another: the one folder among all "Folders". */
export function foldAround(element: SnapshotElement): string {
  const folds = elementsAround(element).filter(({ role, name }) => role === 'tabpanel' && name !== '')
  return folds.length > 1 ? clipText(folds[0]?.name ?? '', MAX_LABEL) : ''
}

/** The tab of a dialog that an element stands under: "Sharing", which says what it is to tick the name of a device. */
export function tabAround(element: SnapshotElement): string {
  const dialog = elementsAround(element).find(isDialog)
  const open = dialog ? elementsIn(dialog).filter(isOpenTab) : []
  return open.length === 1 ? open.map(labelOf).join() : ''
}

function isOpenTab(element: SnapshotElement): boolean {
  return isTab(element) && ['selected', 'expanded'].some(flag => element.flags.includes(flag))
}
