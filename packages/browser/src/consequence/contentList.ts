import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import { elementsAround } from '../session/surroundings.ts'
import { labelOf } from './fields.ts'

const MIN_ITEMS = 8
const MIN_WORDS = 4

/**
 * The list of mails, products or the like that a button is one of, by what it keeps while the page changes. Toolbars
 * and menus have shorter names.
 */
export function contentListOf(element: SnapshotElement): string | undefined {
  let path = element.role
  let items: readonly SnapshotElement[] = [element]
  for (const list of elementsAround(element)) {
    items = sameIn(list, path.split(' '))
    if (items.length >= MIN_ITEMS) {
      const long = items.filter(item => labelOf(item).split(/\s+/).length >= MIN_WORDS)
      return long.length * 2 >= items.length ? `${list.role} "${list.name}" of ${path}` : undefined
    }
    path = `${list.role} ${path}`
  }
  return undefined
}

/** The elements that are reached by the same roles, from the outside inward. */
function sameIn(list: SnapshotElement, [role, ...deeper]: readonly string[]): readonly SnapshotElement[] {
  const found = list.content.filter(part => typeof part !== 'string').filter(part => part.role === role)
  return deeper.length === 0 ? found : found.flatMap(part => sameIn(part, deeper))
}
