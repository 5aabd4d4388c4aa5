import { isCredentialField } from '../consequence/fields.ts'
import type { KnownEntry } from '../session/Entries.ts'
import type { PageReading } from '../session/PageReading.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { sinceOpened } from '../session/sinceOpened.ts'
import { elementsIn } from '../session/surroundings.ts'
import { isAmong } from './earlierEntries.ts'
import { contentOf } from './fieldContent.ts'
import { labelOfField } from './fieldLabel.ts'
import { withoutMark } from './fieldName.ts'

/** What is known of the fields of a page from before a step. */
export interface FieldHistory {
  isEntryOf(entry: KnownEntry, field: SnapshotElement): boolean
  /** The field as the page first showed it. */
  firstOf(field: SnapshotElement): SnapshotElement | undefined
  /** What stood there until something was entered. */
  before(field: SnapshotElement): string | undefined
  /** Whether what stands there was entered since, and not put there by the page. */
  isNew(field: SnapshotElement): boolean
}

export function fieldHistory(
  entries: readonly KnownEntry[],
  unsent: readonly PageReading[],
  { elements }: Pick<PageReading, 'elements'>,
): FieldHistory {
  const isEntryOf = (entry: KnownEntry, field: SnapshotElement) =>
    isIn(entry, field) || (!elements.has(entry.ref) && isDrawnAnew(entry, field))
  const firstOf = (field: SnapshotElement) => {
    const { ref } = field
    // Several have no reference.
    const page = ref ? sinceOpened(field, unsent).find(page => page.elements.has(ref)) : undefined
    return page?.elements.get(ref)
  }
  return {
    isEntryOf,
    firstOf,
    before: field => {
      const known = entries.findLast(entry => isEntryOf(entry, field))?.before
      // What is chosen in a list is no text of its own.
      if (known || (known === '' && field.role !== 'combobox')) return known
      const first = firstOf(field)
      return first && contentOf(first)
    },
    isNew: field => {
      // A button like "Today" fills in a field, too.
      const first = firstOf(field) ?? field
      return (
        entries.some(entry => isEntryOf(entry, field)) ||
        contentOf(first) !== contentOf(field) ||
        // Two keys of the same length are told alike.
        (isCredentialField(field) && first.text !== field.text)
      )
    },
  }
}

export function isIn({ ref }: KnownEntry, field: SnapshotElement): boolean {
  return ref === field.ref || elementsIn(field).some(each => each.ref === ref)
}

/** Whether a field holds what was entered in one that the page no longer shows. */
function isDrawnAnew({ label, value }: KnownEntry, field: SnapshotElement): boolean {
  const [name, own] = [withoutMark(label), labelOfField(field)]
  return (['', own].includes(name) || own.endsWith(`: ${name}`)) && isAmong([contentOf(field)], value)
}
