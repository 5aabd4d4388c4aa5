import { isAction, isField, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import { isShowing } from './controls.ts'
import { linesIn } from './ownWords.ts'

/** What else can be done in place of it: "Reply", "Archive". They may stand in several groups. */
export function buttonsBeside(pressed: SnapshotElement): ReadonlySet<SnapshotElement> {
  const row = rowOfButtons(pressed)
  // A mere box may hold anything.
  const isOut = (each: SnapshotElement) =>
    each.role === pressed.role && (each.role !== 'generic' || isAction(each))
  const leftOut = { isOut, isTold: () => false }
  let buttons: readonly SnapshotElement[] = []
  for (const group of elementsAround(pressed)) {
    const inside = elementsIn(group)
    if (inside.some(isField) || linesIn(group, leftOut).length > 0) break
    buttons = inside
  }
  return new Set([pressed, ...(row.length >= MIN_BUTTONS ? row : []), ...buttons])
}

const MIN_BUTTONS = 3

/** The buttons on both sides, as far as nothing else stands between them. One that opens a list may show what was chosen there. */
function rowOfButtons(pressed: SnapshotElement): readonly SnapshotElement[] {
  const beside = pressed.parent?.content ?? []
  const isAlike = (part: string | SnapshotElement) =>
    part === pressed || (typeof part !== 'string' && part.role === 'button' && !isShowing(part))
  const at = beside.indexOf(pressed)
  const start = beside.slice(0, at).findLastIndex(part => !isAlike(part)) + 1
  const length = beside.slice(start).findIndex(part => !isAlike(part))
  const row = beside.slice(start, length < 0 ? undefined : start + length)
  return row.filter(part => typeof part !== 'string')
}
