import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsAround, partsIn } from './surroundings.ts'

const CELL_ROLES: ReadonlySet<string> = new Set(['cell', 'gridcell', 'columnheader', 'rowheader'])

export function isCell({ role }: SnapshotElement): boolean {
  return CELL_ROLES.has(role)
}

/** The row of a table that an element stands in, whatever is laid out by that. */
export function tableRowOf(element: SnapshotElement | undefined): SnapshotElement | undefined {
  return element && elementsAround(element).find(({ role }) => role === 'row')
}

export function tableAround(element: SnapshotElement): SnapshotElement | undefined {
  return elementsAround(element).find(({ role }) => /^(?:table|grid|treegrid)$/.test(role))
}

const MIN_DAYS = 5

/** The cells of a row that are pressed or written in one by one, as in a calendar, a plan or a time sheet. */
export function cellsPressedAlone(row: SnapshotElement): readonly SnapshotElement[] {
  const cells = partsIn(row).filter(isCell)
  if (row.role !== 'row' || row.flags.includes('cursor=pointer')) return []
  const isGrid = elementsAround(row).some(({ role }) => role === 'grid' || role === 'treegrid')
  if (isGrid || isWeek(cells)) return cells
  return cells.filter(({ flags }) => flags.includes('pressed-alone') || flags.includes('cursor=pointer'))
}

/** "29 | 30 | 31 | 1 | 2" */
function isWeek(cells: readonly SnapshotElement[]): boolean {
  const days = cells.map(({ name, text }) => Number(name || text || Number.NaN))
  const follows = days.filter((day, index) => index > 0 && (day === (days[index - 1] ?? 0) + 1 || day === 1))
  return days.every(day => day > 0 && day <= 31) && follows.length >= MIN_DAYS - 1
}

/** Longer ones are the subject of a mail, say, and open with their row. */
const MAX_WORDS = 3

/** Whether a click on a row would only hit whichever of its cells stands in the middle. */
export function isPressedByCells(row: SnapshotElement): boolean {
  const texts = cellsPressedAlone(row).map(({ name, text }) => name || text)
  return texts.length > 1 && texts.every(text => text.split(/\s+/).length <= MAX_WORDS)
}
