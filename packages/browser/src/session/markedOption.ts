import { nameBesideSums } from './nameBesideSums.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsAround, elementsIn } from './surroundings.ts'

/** What Enter takes in a field whose open list marks one entry for what was typed: "Medical" for "Medi". */
export function markedOption(field: SnapshotElement, typed: string): SnapshotElement | undefined {
  const around = [field, ...elementsAround(field)]
  const isOpen = around.some(({ role, flags }) => role === 'combobox' && flags.includes('expanded'))
  const page = isOpen ? around.at(-1) : undefined
  // The list may hang anywhere in the page.
  const [marked, ...more] = [...(page ? elementsIn(page) : [])].filter(
    each =>
      each.role === 'option' &&
      each.flags.includes('selected') &&
      nameBesideSums(each).toLowerCase().includes(typed.toLowerCase()),
  )
  return more.length === 0 ? marked : undefined
}
