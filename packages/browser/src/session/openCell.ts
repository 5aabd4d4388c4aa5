import { isEditable, isSearchField, labelOf } from '../consequence/fields.ts'
import { isCancellable } from '../consequence/isCancellable.ts'
import { isSaving } from '../consequence/isSaving.ts'
import { normalizeLabel } from '../consequence/phrases.ts'
import { LEAVES } from '../consequence/words/index.ts'
import type { KnownEntry } from './Entries.ts'
import type { Press } from './Opening.ts'
import { focusIn, type PageReading } from './PageReading.ts'
import { type PagePart, partsAround } from './partsAround.ts'
import { isAction, type SnapshotElement } from './SnapshotElement.ts'
import { elementsAround, elementsIn } from './surroundings.ts'

/** A field that a press put into the place of a cell. Its page saves what stands there as soon as it is left. */
export interface OpenCell {
  readonly field: SnapshotElement
  /** It holds something else than at first, and the user has yet to agree to that. */
  readonly isChanged: boolean
  /** The page before the field came: whatever was there already lies outside of it. */
  readonly before: PageReading
}

export function openCellIn(
  reading: PageReading,
  presses: readonly Press[],
  entries: readonly KnownEntry[],
): OpenCell | undefined {
  const field = focusIn(reading)
  if (!field || !isEditable(field) || isSearchField(field) || isSavedByButton(field)) return undefined
  const press = presses.findLast(each => !each.reading.elements.has(field.ref))
  if (!press || /^(?:link|menuitem|tab)$/.test(press.element?.role ?? '')) return undefined
  const { reading: before } = press
  const around = elementsAround(field)
  const row = around.find(({ ref }) => before.elements.has(ref))
  const own = around[around.indexOf(row ?? field) - 1] ?? field
  // What comes with other things to fill in is a form, and what a button opens mostly has one to save it.
  const isByButton = press.element?.role === 'button'
  const isOther = (each: SnapshotElement) =>
    each !== field && (isEditable(each) || (isByButton && isAction(each)))
  const isCell = row?.parent?.ref && !elementsIn(own).some(isOther)
  if (!isCell) return undefined
  const heldIn = (page: PageReading) => page.elements.get(field.ref)?.text
  const first = presses.find(each => each.reading.elements.has(field.ref))
  const entry = entries.findLast(({ ref }) => ref === field.ref)
  // The step that is being judged doesn't count yet.
  const isAgreed = presses.some(
    each =>
      each.read !== undefined &&
      each.element?.ref === field.ref &&
      each.reading !== reading &&
      (each.step === entry?.step || heldIn(each.reading) === field.text),
  )
  return {
    field,
    before,
    isChanged: first !== undefined && heldIn(first.reading) !== field.text && !isAgreed,
  }
}

/** Whether the last press only made a field of a cell, or was the Escape key, and left no cell that was changed. */
export function isIdle(
  presses: readonly Press[],
  entries: readonly KnownEntry[],
  now: PageReading | undefined,
): boolean {
  const press = presses.at(-1)
  if (!press || openCellIn(press.reading, presses, entries)?.isChanged) return false
  if (!press.element) return press.leaves
  const cell = now && openCellIn(now, presses, entries)
  return cell?.before === press.reading && (labelOf(press.element) || press.element.text) === cell.field.text
}

/** Whether a button beside a field saves what stands there, or leaves it as it is. */
export function isSavedByButton(field: SnapshotElement): boolean {
  if (isCancellable(field)) return true
  const namesOf = ({ actions }: PagePart) => actions.map(labelOf).filter(Boolean)
  const [names = []] = [...partsAround(field)].map(namesOf).filter(({ length }) => length > 0)
  return names.map(normalizeLabel).some(name => LEAVES(name) || isSaving(name))
}
