import type { PageReading } from './PageReading.ts'
import { type SnapshotElement, shownText } from './SnapshotElement.ts'
import { partsIn } from './surroundings.ts'

const MIN_GONE = 2

/**
 * Whether a list has lost rows that don't hold what was typed in a field, and keeps others: the field chooses what it shows. One that
 * is drawn anew has others like them instead.
 */
export function narrowsList({ ref }: SnapshotElement, before: PageReading, now: PageReading): boolean {
  const wanted = now.elements.get(ref)?.text.toLowerCase()
  if (!wanted) return false
  const isOnlyIn = (other: PageReading) => (row: SnapshotElement) =>
    !other.elements.has(row.ref) && shownText(row) !== '' && !shownText(row).toLowerCase().includes(wanted)
  const lists = new Set([...before.elements.values()].map(({ parent }) => parent))
  return [...lists].some(list => {
    const rows = partsIn(list)
    const isLeft = ({ ref, role }: SnapshotElement) => now.elements.has(ref) && role === rows.at(-1)?.role
    const left = rows.find(isLeft)
    // What a field suggests is there to be entered.
    if (!left || left.role === 'option' || rows.length <= MIN_GONE) return false
    const shown = partsIn(now.elements.get(left.ref)?.parent)
    return rows.filter(isOnlyIn(now)).length >= MIN_GONE && !shown.some(isOnlyIn(before))
  })
}
