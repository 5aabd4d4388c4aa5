import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import { isSaidBy, rowText } from '../session/rows.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import { isInEntry, nameOfEntry, titleOf } from './pageTitle.ts'
import { looksSelected } from './selectedRows.ts'
import { isStanding } from './standingFields.ts'

/** What is open in a list beside the part of a page that a button stands in, where that part says its name once more. */
export function openBeside(button: SnapshotElement, tabTitle: string): string {
  const around = [...elementsAround(button)]
  const page = around.at(-1)
  if (!page) return ''
  // What stands above the list, such as "New scene", has nothing to do with the one that is open.
  const partWithout = (isEntry: (each: SnapshotElement) => boolean) => {
    const part = around.findLast(each => !isEntry(each) && ![...elementsIn(each)].some(isEntry))
    return part ? [part, ...elementsIn(part)] : []
  }
  const open = [...elementsIn(page)].filter(looksSelected)
  const isOpen = (name: string) => open.some(each => isSaidBy(rowText(each), name))
  const named = partWithout(looksSelected).find(each => isStanding(each) && isOpen(each.text))
  if (named || titleOf(button, tabTitle)) return named?.text ?? ''
  const name = nameOfEntry(button)
  const saysName = ({ content }: SnapshotElement) => content.includes(name)
  const isEntry = (each: SnapshotElement) => saysName(each) && isInEntry(each)
  return name && partWithout(isEntry).some(saysName) ? name : ''
}
