import type { ApprovalDetail } from '@velmora/core/types'
import { deedsOf } from '../consequence/commands.ts'
import { wordsOf } from '../consequence/linkAddress.ts'
import { GRAVE } from '../consequence/words/index.ts'
import { isRow, rowAround } from '../session/rows.ts'
import { BETWEEN } from '../session/rowText.ts'
import { isChanged, isField, isOn, isOnOrOff, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'
import { groupOf } from './alikeFields.ts'
import { aside, type Details, detail } from './detail.ts'
import { cellsBehind, labelOfBox } from './fieldLabel.ts'
import { foldAround, tabAround } from './foldAround.ts'
import { columnOf } from './tablePlace.ts'

const KINDS = [
  { isOf: isSwitch, stands: saysWhatIsOn, on: 'Switched on', off: 'Switched off', still: 'Still on' },
  {
    isOf: (box: SnapshotElement) => !isSwitch(box),
    stands: (box: SnapshotElement) => !saysWhatIsOn(box),
    on: 'Ticked',
    off: 'No longer ticked',
    still: 'Still ticked',
  },
]

/** What is ticked or switched on, first what wasn't so when the page first showed it. Without changes, all counts, unless that is a long list. */
export function sentBoxes(boxes: readonly SnapshotElement[], hasEntries: boolean): Details {
  const isMany = boxes.filter(isOn).length > MAX_READ
  const hasNew = hasEntries || boxes.some(isChanged)
  const hasChanged = isMany || hasNew
  // The rows of which some were unticked are those that it is done to.
  const isAside = (box: SnapshotElement) =>
    hasChanged && (isMany || cellsBehind(box) === '') && !deletesRow(box)
  const nameOf = nameAmong(boxes)
  const changed = new Set(boxes.filter(isChanged).map(labelOfBox))
  const told = KINDS.map(({ isOf, stands, on, off, still }) => {
    const own = boxes.filter(isOf)
    // Of two that are called alike, nobody could tell which one it is.
    const standing = boxes.filter(
      box => stands(box) && isOn(box) && !isChanged(box) && !changed.has(labelOfBox(box)),
    )
    const tell = (label: string, some: readonly SnapshotElement[]) =>
      detail(label, some.map(nameOf).join(', '))
    return {
      changed: [
        ...tell(
          on,
          own.filter(box => isOn(box) && isChanged(box)),
        ),
        ...tell(
          off,
          own.filter(box => !isOn(box) && isChanged(box)),
        ),
      ],
      standing: [
        ...tell(
          still,
          standing.filter(box => !isAside(box)),
        ),
        ...(isMany && hasNew ? [] : aside(tell(still, standing.filter(isAside)))),
      ],
    }
  })
  return [...told.flatMap(({ changed }) => changed), ...told.flatMap(({ standing }) => standing)]
}

/** "Users · delete", where the rights to other things can be ticked, too. */
function nameAmong(boxes: readonly SnapshotElement[]): (box: SnapshotElement) => string {
  // On another tab, only those that were changed are known, and not what stood beside them.
  const dialogs = new Set(boxes.flatMap(box => elementsAround(box).find(isDialog) ?? []))
  const all = [...new Set([...boxes, ...[...dialogs].flatMap(each => elementsIn(each).filter(isOnOrOff))])]
  const names = new Map(all.map(box => [box, labelOfBox(box)]))
  return box => {
    const name = names.get(box) ?? ''
    const isAlike = (each: SnapshotElement) => names.get(each) === name
    const isOneOfThem = all.some(each => each.ref !== box.ref && isAlike(each))
    // "Delete" in the head of a visit deletes that, and not what the page is about.
    const isBare = !name.includes(' ') && GRAVE(name)
    const isOther = isOneOfThem ? isAlike : isBare ? isField : undefined
    const group =
      foldAround(box) || (isOther && groupOf(box, isOther)) || (isChanged(box) ? tabAround(box) : '')
    return [...new Set([group, name])].filter(Boolean).join(BETWEEN)
  }
}

/** "Delete?" behind a row deletes it once the form is saved. Beside "View" and "Change", it is a right. */
function deletesRow(box: SnapshotElement): boolean {
  const row = elementsAround(box).find(isRow)
  const columns = row && isOn(box) ? elementsIn(row).filter(isOnOrOff).map(columnOf) : []
  const commands = columns.filter(column => wordsOf(column).some(word => deedsOf(word).length > 0))
  return commands.length === 1 && commands[0] === columnOf(box) && GRAVE(columnOf(box))
}

/** More that stand as they were are no answer to what is sent. */
const MAX_READ = 16

/** Whether a line of a question tells of boxes. */
export function isOfBoxes({ label }: ApprovalDetail): boolean {
  return KINDS.some(({ on, off }) => label === on || label === off)
}

/** Whether it tells of those that stand as they were. */
export function isOfStandingBoxes({ label }: ApprovalDetail): boolean {
  return KINDS.some(({ still }) => label === still)
}

/** In the row of an alarm, a switch without a name may only say that a scene sets it, and not that it is on. */
function saysWhatIsOn(box: SnapshotElement): boolean {
  return isSwitch(box) && (box.name !== '' || rowAround(box) === undefined)
}

function isSwitch({ role }: SnapshotElement): boolean {
  return role === 'switch'
}
