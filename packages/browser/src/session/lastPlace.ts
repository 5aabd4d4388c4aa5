import { plainNameOf } from '../consequence/fields.ts'
import { openersOf, type Press } from './Opening.ts'
import type { PageReading } from './PageReading.ts'
import { isAction, type SnapshotElement } from './SnapshotElement.ts'

/** What was pressed last on the way that at most unfolds: many a page only colours the folder that a file goes to. */
export function lastPlaceIn(
  presses: readonly Press[],
  now: PageReading | undefined,
): SnapshotElement | undefined {
  const last = presses.at(-1)
  const openers = last ? [last, ...openersOf(last)].map(({ element }) => element) : []
  return presses.findLast(({ element, reading }, index) => {
    const after = presses[index + 1]?.reading ?? now
    return isDrawnAction(element) && !openers.includes(element) && after && unfolds(reading, after)
  })?.element
}

/** Whether a page made something itself that can be pressed, of which nobody can tell what it is. */
export function isDrawnAction(element: SnapshotElement | undefined): boolean {
  return element?.role === 'generic' && isAction(element) && plainNameOf(element) !== ''
}

/** Whether some came at most, or some went, but nothing took the place of anything. */
function unfolds(before: PageReading, now: PageReading): boolean {
  return holdsAll(now, before) || holdsAll(before, now)
}

function holdsAll({ elements }: PageReading, other: PageReading): boolean {
  return [...other.elements.keys()].every(ref => elements.has(ref))
}
