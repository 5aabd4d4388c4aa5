import type { KnownEntry } from './Entries.ts'
import { isGoneWith, wasThere } from './goneEntries.ts'
import { openerOfClosed, openersOf, openingIn, type Press, pressesBefore } from './Opening.ts'
import { focusIn } from './PageReading.ts'
import type { PageTurn } from './PageTurn.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsIn, isDialog } from './surroundings.ts'

/** What goes with a dialog or a form that was called off. */
interface CalledOff {
  /** Whether something that was entered or pressed there is gone. */
  readonly isLeft: (each: Pick<KnownEntry, 'ref' | 'around'>) => boolean
  /** Whether a press was made there, or had opened it. */
  readonly isOver: (press: Press) => boolean
}

/** What "Cancel" or the Escape key called off, unless the page asks about that first. */
export function calledOff({ now, last }: PageTurn, presses: readonly Press[]): CalledOff | undefined {
  if (!last?.leaves) return undefined
  const isAsking = (each: SnapshotElement) =>
    isDialog(each) && !openersOf(last).some(({ reading }) => wasThere(each, reading))
  // "Discard the changes?"
  if (elementsIn(now.root).some(isAsking)) return undefined
  // The Escape key closes what has the focus.
  const element = last.element ?? focusIn(last.reading)
  const opening = last.element
    ? last.opening
    : element && openingIn(last.reading, element, presses.slice(0, -1))
  const opener = openerOfClosed({ ...last, element, opening }, now)
  const inside = opener ? presses.slice(pressesBefore(presses, opener).length + 1) : [last]
  const isLeft = (each: Pick<KnownEntry, 'ref' | 'around'>) =>
    !now.elements.has(each.ref) && inside.some(press => isGoneWith(each, press.reading, now))
  const isOver = (press: Press) =>
    press.reading === opener?.reading ||
    inside.includes(press) ||
    (press.element !== undefined && isLeft(press.element))
  return { isLeft, isOver }
}
