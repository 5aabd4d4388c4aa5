import type { ApprovalDetail } from '@velmora/core/types'
import { isChanged, isOn, type SnapshotElement } from '../session/ariaSnapshot.ts'
import { aside, detail } from './detail.ts'
import { cellsBehind, labelOfBox } from './fieldLabel.ts'

type Details = readonly ApprovalDetail[]

const KINDS = [
  { isOf: isSwitch, on: 'Switched on', off: 'Switched off', still: 'Still on' },
  {
    isOf: (box: SnapshotElement) => !isSwitch(box),
    on: 'Ticked',
    off: 'No longer ticked',
    still: 'Still ticked',
  },
]

/** What is ticked or switched on, first what wasn't so when the page first showed it. Without changes, all counts, unless that is a long list. */
export function sentBoxes(boxes: readonly SnapshotElement[], hasEntries: boolean): Details {
  const isMany = boxes.filter(isOn).length > MAX_READ
  const hasChanged = hasEntries || isMany || boxes.some(isChanged)
  // The rows of which some were unticked are those that it is done to.
  const isAside = (box: SnapshotElement) => hasChanged && (isMany || cellsBehind(box) === '')
  const told = KINDS.map(({ isOf, on, off, still }) => {
    const own = boxes.filter(isOf)
    const changed = new Set(own.filter(isChanged).map(labelOfBox))
    // Of two that are called alike, nobody could tell which one it is.
    const standing = own.filter(box => isOn(box) && !isChanged(box) && !changed.has(labelOfBox(box)))
    const tell = (label: string, some: readonly SnapshotElement[]) =>
      detail(label, some.map(labelOfBox).join(', '))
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
        ...aside(tell(still, standing.filter(isAside))),
      ],
    }
  })
  return [...told.flatMap(({ changed }) => changed), ...told.flatMap(({ standing }) => standing)]
}

/** More that stand as they were are no answer to what is sent. */
const MAX_READ = 16

/** Whether a line of a question tells of boxes. */
export function isOfBoxes({ label }: ApprovalDetail): boolean {
  return KINDS.some(({ on, off }) => label === on || label === off)
}

function isSwitch({ role }: SnapshotElement): boolean {
  return role === 'switch'
}
