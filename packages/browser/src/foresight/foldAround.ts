import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround } from '../session/surroundings.ts'
import { clipText } from '../tools/browserTool.ts'
import { MAX_LABEL } from './fieldName.ts'

/** The name of the part that an element stands in, if that folds within another: the one folder among all "Folders". */
export function foldAround(element: SnapshotElement): string {
  const folds = elementsAround(element).filter(({ role, name }) => role === 'tabpanel' && name !== '')
  return folds.length > 1 ? clipText(folds[0]?.name ?? '', MAX_LABEL) : ''
}
