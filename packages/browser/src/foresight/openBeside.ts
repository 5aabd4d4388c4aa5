import { isSaidBy, rowText } from '../session/rowText.ts'
import { isAction, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import { frameOf } from './pageTitle.ts'
import { looksSelected } from './selectedRows.ts'
import { isStanding } from './standingFields.ts'

/**
 * What is open in a list beside the part of a page that a button stands in, where that part says its name once more: an entry
 * that looks selected, or on a page without a title the only one whose name stands there.
 */
export function openBeside(button: SnapshotElement, title: string): string {
  const around = elementsAround(button)
  const page = around.at(-1)
  if (!page) return ''
  // What stands above the list, such as "New scene", has nothing to do with the one that is open.
  const partWithout = (isEntry: (each: SnapshotElement) => boolean) => {
    const part = around.findLast(each => !isEntry(each) && !elementsIn(each).some(isEntry))
    return part ? [part, ...elementsIn(part)] : []
  }
  const open = elementsIn(page).filter(isOpenEntry)
  const isOpen = (name: string) => open.some(each => isSaidBy(rowText(each) || each.name, name))
  const named = partWithout(isOpenEntry).find(each => isStanding(each) && isOpen(each.text))
  if (named || title) return named?.text ?? ''
  const name = entrySaidBeside(button, page)
  const saysName = ({ content }: SnapshotElement) => content.includes(name)
  return name && partWithout(isInEntry).some(saysName) ? name : ''
}

function entrySaidBeside(button: SnapshotElement, page: SnapshotElement): string {
  // Others write what stands in a mail.
  const all = elementsIn(page).filter(each => frameOf(each) === frameOf(button))
  const textsOf = (some: readonly SnapshotElement[]) =>
    some.flatMap(({ content }) => content.filter(part => typeof part === 'string'))
  const entries = new Set(all.filter(isInEntry))
  const names = new Set(textsOf([...entries]))
  // "Browse" on a button, too, only does the same as the entry.
  const isOnButton = (each: SnapshotElement) =>
    [each, ...elementsAround(each)].some(part => isAction(part) && part.role !== 'generic')
  const others = all.filter(each => !entries.has(each) && !isOnButton(each))
  const found = new Set(textsOf(others).filter(text => names.has(text)))
  const [name = ''] = found
  return found.size === 1 && /\p{L}/u.test(name) ? name : ''
}

/** Some lists say so themselves, and of others only the looks do. */
function isOpenEntry(element: SnapshotElement): boolean {
  return looksSelected(element) || (ENTRY.test(element.role) && element.flags.includes('selected'))
}

function isInEntry(element: SnapshotElement): boolean {
  return [element, ...elementsAround(element)].some(({ role }) => ENTRY.test(role))
}

const ENTRY = /^(?:menuitem|treeitem|listitem)$/
