import type { ApprovalDetail } from '@velmora/core/types'
import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { labelOf } from '../consequence/fields.ts'
import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import { normalizeLabel } from '../consequence/phrases.ts'
import { GRAVE } from '../consequence/words/index.ts'
import { FIELD_ROLES, type SnapshotElement } from '../session/ariaSnapshot.ts'
import { isRow, isSaidBy, rowAround, rowText } from '../session/rows.ts'
import { calendarEntry, dayAround } from './calendarEntry.ts'

/** What a button works on that opens a menu, a dialog or a bar: its row, or the name that it has itself. */
export interface Thing {
  readonly details: readonly ApprovalDetail[]
  readonly row?: SnapshotElement | undefined
}

export function thingOf(element: SnapshotElement): Thing | undefined {
  const day = dayAround(element)
  if (day) return { details: [{ label: 'Opened on', value: day }] }
  const around = isRow(element) ? element : rowAround(element)
  const row = around && (calendarEntry(element, around) ?? around)
  const text = row ? rowText(row, element) : ''
  const name = isName(element) ? withoutDrawnSigns(labelOf(element)) : ''
  const value = !name || isSaidBy(text, name) ? text : [name, text].filter(Boolean).join(' · ')
  return value ? { details: [{ label: 'Opened from', value }], row } : undefined
}

/** "ben", whose menu it is, and not "…" or "Remove". */
function isName(element: SnapshotElement): boolean {
  const label = labelOf(element)
  return (
    !FIELD_ROLES.has(element.role) &&
    /\p{L}/u.test(label) &&
    !isHarmlessName(label) &&
    !GRAVE(normalizeLabel(label))
  )
}
