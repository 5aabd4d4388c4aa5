import { labelOf } from '../consequence/fields.ts'
import { countEach } from '../session/countEach.ts'
import { oncePerElement } from '../session/oncePerElement.ts'
import { rowText } from '../session/rowText.ts'
import { isAction, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsIn, partsIn } from '../session/surroundings.ts'

/** Whether a row or card can be worked on by itself: another one beside it has the same button, such as "Edit". */
export function hasOwnButtons(element: SnapshotElement): boolean {
  return sharedIn(element).length > 0
}

/** The same by a button that has a name. Of large parts of a page, each may have others without one. */
export function hasOwnNamedButtons(element: SnapshotElement): boolean {
  return sharedIn(element).some(({ name }) => name !== '')
}

interface Button {
  readonly name: string
  /** Its name, and what it and its row are. */
  readonly key: string
}

function sharedIn(element: SnapshotElement): readonly Button[] {
  return (element.parent && rowsWithButtons(element.parent).get(element)) ?? []
}

const rowsWithButtons = oncePerElement(({ content }): ReadonlyMap<SnapshotElement, readonly Button[]> => {
  const parts = partsIn({ content })
  const buttons = parts.map(part => [part, buttonsOf(part)] as const)
  const counts = countEach(buttons.map(([, own]) => own.map(({ key }) => key)))
  const isShared = ({ key }: Button) => (counts.get(key) ?? 0) > 1
  return new Map(buttons.map(([part, own]) => [part, own.filter(isShared)]))
})

function buttonsOf(part: SnapshotElement): readonly Button[] {
  const actions = elementsIn(part).filter(isAction)
  const [only, ...more] = actions
  // It only leads to another thing.
  const isLink = part.role === 'listitem' && only?.role === 'link' && more.length === 0
  const names = isLink && rowText(part, only) === '' ? [''] : actions.map(labelOf)
  return names.map((name, index) => ({ name, key: `${part.role} ${actions[index]?.role} ${name}` }))
}
