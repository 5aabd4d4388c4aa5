import { type SnapshotElement, shownText } from '../session/ariaSnapshot.ts'
import type { PageReading } from '../session/PageReading.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'
import { pageOutline } from '../tools/pageOutline.ts'

/** What a step has brought onto its page, such as "Saved", that somebody has been signed out, a question or a menu. */
export interface ShownSince {
  /** As a page's outline shows it. */
  readonly outline: string
  /** Without menus, and in short. */
  readonly words: string
}

const MAX_OUTLINE = 4_000
const MAX_WORDS = 300

export function shownSince(before: PageReading | null | undefined, now: PageReading): ShownSince {
  const known = before ? partsOn(before).map(part => shownText(part)) : []
  // Some lists are always there, and change with much that is done.
  const isOldList = ({ role, ref }: SnapshotElement) => LISTS.has(role) && before?.elements.has(ref)
  const isNew = (part: SnapshotElement) => !['', ...known].includes(shownText(part)) && !isOldList(part)
  const parts = partsOn(now).filter(part => part.ref && isNew(part))
  const said = parts.filter(({ role }) => !LISTS.has(role))
  return {
    outline: parts.map(({ ref }) => pageOutline(now, { ref }, MAX_OUTLINE)).join('\n'),
    words: said.map(part => shownText(part, MAX_WORDS)).join('\n'),
  }
}

const MESSAGES: ReadonlySet<string> = new Set(['alert', 'status'])
const LISTS: ReadonlySet<string> = new Set(['menu', 'listbox'])

function partsOn({ root }: PageReading): readonly SnapshotElement[] {
  const isPart = (each: SnapshotElement) => isDialog(each) || MESSAGES.has(each.role) || LISTS.has(each.role)
  return elementsIn(root).filter(each => isPart(each) && ![...elementsAround(each)].some(isPart))
}
