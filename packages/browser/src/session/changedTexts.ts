import { isCredentialField, isSearchField, labelOf, masked, takesText } from '../consequence/fields.ts'
import type { KnownEntry } from './Entries.ts'
import type { PageReading } from './PageReading.ts'
import type { PageTurn } from './PageTurn.ts'
import { type SnapshotElement, shownText } from './SnapshotElement.ts'
import { sinceOpened } from './sinceOpened.ts'
import { elementsAround } from './surroundings.ts'

/** The texts that a page has changed by itself before their tab was left, such as a key that "Generate" made up. */
export function textsGone({ before, now }: PageTurn, unsent: readonly PageReading[]): readonly KnownEntry[] {
  return [...before.elements.values()].flatMap(field => {
    if (!takesText(field) || isSearchField(field) || now.elements.has(field.ref)) return []
    const first = sinceOpened(field, unsent).find(({ elements }) => elements.has(field.ref))
    const stood = first?.elements.get(field.ref)?.text
    if (stood === undefined || stood === field.text) return []
    const around = elementsAround(field).flatMap(({ ref }) => ref || [])
    const entry = { label: labelOf(field), ref: field.ref, around }
    return isCredentialField(field)
      ? { ...entry, value: masked(field.text) }
      : { ...entry, value: field.text, before: stood }
  })
}

/** The field that came in the place of a pressed button of its name, with what it holds already: "Max" adds "Max: 100". */
export function addedBy(
  pressed: SnapshotElement,
  before: PageReading,
  now: PageReading,
): KnownEntry | undefined {
  if (pressed.role !== 'button' || !labelOf(pressed) || now.elements.has(pressed.ref)) return undefined
  // What a cell shows may only be a field while one writes there.
  const isNew = (value: string) => value !== '' && !shownText(pressed).includes(value)
  const field = [...now.elements.values()].find(
    each =>
      takesText(each) && each.name === labelOf(pressed) && !before.elements.has(each.ref) && isNew(each.text),
  )
  return field && { label: field.name, value: field.text, ref: field.ref }
}
