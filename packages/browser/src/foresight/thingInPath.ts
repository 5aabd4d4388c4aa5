import { FIELD_ROLES, type SnapshotElement, shownText, withoutIcons } from '../session/ariaSnapshot.ts'
import type { PageReading } from '../session/PageReading.ts'
import { isSaidBy } from '../session/rows.ts'
import { elementsIn, isDialog } from '../session/surroundings.ts'

/**
 * What a page belongs to that is only called "Create trigger": of the path above it, "choir » payments » Create trigger", the
 * last part that its address names, too.
 */
export function thingInPath(title: string, { root, address }: PageReading): string {
  const named = URL.canParse(address) ? [...new URL(address).searchParams.values()] : []
  const isNamedIn = (text: string) => named.some(value => isSaidBy(text, value))
  if (named.length === 0 || isNamedIn(title)) return ''
  for (const element of [root, ...elementsIn(root)]) {
    const path = element.content.length >= MIN_PARTS && !isDialog(element) ? pathIn(element) : []
    if (path.length >= MIN_PARTS) return path.findLast(part => part !== title && isNamedIn(part)) ?? ''
  }
  return ''
}

const MIN_PARTS = 2
/** A page's path is short. */
const MAX_ELEMENTS = 30

/** The links of a path, which signs part from each other. */
function pathIn(element: SnapshotElement): readonly string[] {
  const path: string[] = []
  let isParted = true
  let count = 0
  for (const part of piecesIn(element)) {
    // Nobody writes in a path.
    if (++count > MAX_ELEMENTS || (typeof part !== 'string' && FIELD_ROLES.has(part.role))) return []
    const text = typeof part === 'string' ? part : part.name || shownText(part)
    const rest = typeof part === 'string' ? withoutIcons(text).replace(SIGN, '') : text
    isParted ||= rest !== text
    if (!rest) continue
    // What follows a link within its part says more of it.
    if (isParted) path.push(rest)
    else if (path.length < MIN_PARTS) return []
    isParted = false
  }
  return path
}

const SIGN = /^\s*[»›→>/]\s*/u

function* piecesIn({ content }: SnapshotElement): Generator<string | SnapshotElement> {
  for (const part of content) {
    if (typeof part === 'string' || part.role === 'link' || FIELD_ROLES.has(part.role)) yield part
    else yield* piecesIn(part)
  }
}
