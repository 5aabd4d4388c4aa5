import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, partsIn } from '../session/surroundings.ts'
import { linesIn } from './ownWords.ts'
import { shortened } from './shortened.ts'
import { isTotal } from './sums.ts'

const MAX_SUMMED = 12

/** The total of a purchase, with what stands above it: that is what it is the total of. */
export function totalOf(root: SnapshotElement, pressed: SnapshotElement, said: readonly string[]): string {
  const leftOut = { isOut: (each: SnapshotElement) => each === pressed, isTold: () => false }
  const says = (element: SnapshotElement) => linesIn(element, leftOut)
  let total: SnapshotElement | undefined
  for (let each: SnapshotElement | undefined = root; each; ) {
    const parts: readonly SnapshotElement[] = partsIn(each)
    each = parts.findLast(part => says(part).some(isTotal))
    total = each ?? total
  }
  const summary = total && elementsAround(total).find(each => says(each).length > 1)
  const lines = summary ? says(summary) : []
  const whole = lines.length > 0 && lines.length <= MAX_SUMMED ? lines : total ? says(total) : []
  return shortened(whole.filter(line => !said.includes(line)))
}
