import type { PageReading } from './PageReading.ts'
import { type SnapshotElement, shownText } from './SnapshotElement.ts'
import { partsIn } from './surroundings.ts'

const MIN_GONE = 2

/** Whether a list has lost rows that don't hold what was typed in a field, and keeps others: the field chooses what it shows. */
export function narrowsList({ ref }: SnapshotElement, before: PageReading, now: PageReading): boolean {
  const wanted = now.elements.get(ref)?.text.toLowerCase()
  if (!wanted) return false
  const hasLost = (row: SnapshotElement) =>
    !now.elements.has(row.ref) && shownText(row) !== '' && !shownText(row).toLowerCase().includes(wanted)
  const lists = new Set([...before.elements.values()].map(({ parent }) => parent))
  return [...lists].some(list => {
    const rows = partsIn(list)
    const isLeft = ({ ref, role }: SnapshotElement) => now.elements.has(ref) && role === rows.at(-1)?.role
    // What a field suggests is there to be entered.
    if (rows.at(-1)?.role === 'option') return false
    return rows.length > MIN_GONE && rows.some(isLeft) && rows.filter(hasLost).length >= MIN_GONE
  })
}
