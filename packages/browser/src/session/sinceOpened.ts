import type { PageReading } from './PageReading.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsAround, hasDialog, isDialog } from './surroundings.ts'

/** A dialog that was closed may open for another thing, with the same fields. */
export function sinceOpened(field: SnapshotElement, pages: readonly PageReading[]): readonly PageReading[] {
  const isInDialog = elementsAround(field).some(isDialog)
  return isInDialog ? pages.slice(pages.findLastIndex(page => !hasDialog(page)) + 1) : pages
}
