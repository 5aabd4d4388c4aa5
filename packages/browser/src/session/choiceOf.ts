import { suggestingField } from '../consequence/decidedAtOnce.ts'
import { labelOf } from '../consequence/fields.ts'
import type { KnownEntry } from './Entries.ts'
import { nameBesideSums } from './nameBesideSums.ts'
import type { Opening } from './Opening.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsAround, elementsIn } from './surroundings.ts'

/** What a press chooses among others, and from which of them: a radio button, or an entry of a list that the page draws. */
export function choiceOf(element: SnapshotElement, opening: Opening | undefined): KnownEntry | undefined {
  const value = nameBesideSums(element)
  const isRadio = ({ role }: SnapshotElement) => role === 'radio' || role === 'menuitemradio'
  if (isRadio(element)) {
    const group = elementsAround(element).find(each => elementsIn(each).filter(isRadio).length > 1)
    const [first = element] = (group ? elementsIn(group) : []).filter(isRadio)
    return { label: group?.name ?? '', value, ref: first.ref, isChoice: true }
  }
  if (element.role !== 'option') return undefined
  const field = suggestingField(element)
  if (field) return { label: labelOf(field), value, ref: field.ref, isChoice: true }
  const lists = elementsAround(element).filter(({ role }) => role === 'listbox')
  // All that a closed list shows is what is chosen there. Pressing that only opens it.
  if (element.flags.includes('selected') && lists[0] && hasOneOption(lists[0])) return undefined
  const list = lists.find(({ flags }) => flags.includes('expanded')) ?? opening?.press.element
  if (!list) return undefined
  return { label: labelOf(list), value, ref: list.ref, isChoice: true }
}

function hasOneOption(list: SnapshotElement): boolean {
  return elementsIn(list).filter(({ role }) => role === 'option').length === 1
}
