import { isTicked } from '../consequence/fields.ts'
import { type SnapshotElement, shownText, withoutIcons } from '../session/ariaSnapshot.ts'
import { isRow, rowText } from '../session/rows.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'
import { clipText } from '../tools/browserTool.ts'
import { isChecked } from './fieldContent.ts'

const MAX_CHOSEN = 10

/** Rows and the like that a button beside them works on. */
export function selectedAround(pressed: SnapshotElement, countsLooks: boolean): string {
  const page = [...elementsAround(pressed)].at(-1)
  const all = page ? [...elementsIn(page)] : []
  const told = all.filter(isSelectedRow)
  const selected = told.length > 0 || !countsLooks ? told : all.filter(looksSelected)
  const rows = selected.map(row => rowText(row) || withoutIcons(shownText(row, 200)))
  const names = rows.slice(0, MAX_CHOSEN)
  const more = rows.slice(MAX_CHOSEN).map(row => clipText(row, 30))
  return [...names, ...(more.length > 0 ? [`and ${more.length} more: ${more.join(', ')}`] : [])].join('\n')
}

/** With several boxes, a row tells what somebody may do, say. */
export function isSelectedRow(element: SnapshotElement): boolean {
  if (!isRow(element)) return false
  if (element.flags.includes('selected')) return true
  const [only, ...more] = [...elementsIn(element)].filter(isTicked)
  return only !== undefined && more.length === 0 && isChecked(only) && rowText(element) !== ''
}

/** Whether only its looks show it. */
export function looksSelected({ flags }: SnapshotElement): boolean {
  return flags.includes('looks-selected')
}

export function isInSelectedRow(box: SnapshotElement): boolean {
  const row = [...elementsAround(box)].find(isRow)
  return row !== undefined && isSelectedRow(row)
}
