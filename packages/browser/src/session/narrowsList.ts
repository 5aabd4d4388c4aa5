import { type SnapshotElement, shownText } from './ariaSnapshot.ts'
import type { PageReading } from './PageReading.ts'

const MIN_GONE = 2

/** Whether a list has lost rows that don't hold what was typed in a field, and keeps others: the field chooses what it shows. */
export function narrowsList({ ref }: SnapshotElement, before: PageReading, now: PageReading): boolean {
  const wanted = now.elements.get(ref)?.text.toLowerCase()
  if (!wanted) return false
  const gone = new Map<string, number>()
  for (const row of before.elements.values()) {
    const list = now.elements.get(row.parent?.ref ?? '')
    const isAlike = (part: string | SnapshotElement) => typeof part !== 'string' && part.role === row.role
    if (now.elements.has(row.ref) || !list?.content.some(isAlike)) continue
    const text = shownText(row)
    if (text && !text.toLowerCase().includes(wanted)) gone.set(list.ref, (gone.get(list.ref) ?? 0) + 1)
  }
  return [...gone.values()].some(count => count >= MIN_GONE)
}
