import type { Entries, KnownEntry } from './Entries.ts'
import { goneSince } from './goneEntries.ts'
import { isBelow, isOfSameDialog } from './isOfSameDialog.ts'
import type { Press } from './Opening.ts'
import type { PageTurn } from './PageTurn.ts'
import { hasDialog } from './surroundings.ts'

/** What was entered in a dialog or a form goes with it when that is left, or has been agreed to. */
export function leaveClosed(entered: Entries, turn: PageTurn, presses: readonly Press[]): void {
  const { now, last, opened, goesOn } = turn
  const isGone = goesOn ? undefined : goneSince(presses, now)
  if (isGone) entered.leave(isGone)
  const closed = last?.element && !now.elements.has(last.element.ref) ? last.element : undefined
  if (last && closed) {
    const isLeft = ({ ref }: KnownEntry) => last.reading.elements.has(ref) && !now.elements.has(ref)
    // Other tabs of a dialog close with it.
    const isOfClosed = (entry: KnownEntry) =>
      !hasDialog(now) && (isOfSameDialog(entry, closed) || isBelow(entry.box, last))
    entered.close(isLeft)
    // Of a tick or a choice, no request tells whether it went along.
    if (last.isRefused) entered.answer('no', entry => entry.refusedAt === undefined && isOfClosed(entry))
    if (last.isConsequential && !last.leaves) entered.leave(entry => isLeft(entry) || isOfClosed(entry))
  }
  // One that opens again shows by itself what is left of that.
  entered.leave(entry => entry.answer === 'no' && opened.some(dialog => isOfSameDialog(entry, dialog)))
}
