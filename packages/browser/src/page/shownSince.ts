import type { Entry } from '../session/Entry.ts'
import type { PageReading } from '../session/PageReading.ts'
import { type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'
import { pageOutline } from '../tools/pageOutline.ts'
import { newParts } from './newParts.ts'

/** What a step has brought onto its page, such as "Saved", that somebody has been signed out, a question or an opened fold. */
export interface ShownSince {
  /** As a page's outline shows it. */
  readonly outline: string
  /** What the page says by messages and dialogs, in short. */
  readonly words: string
}

/** Of a longer change, the agent reads the page itself. */
const MAX_OUTLINE = 6_000
const MAX_PAGE = 9_000
const MAX_WORDS = 300

/** Of another page, the agent gets all. What a step has `written` itself is no news. */
export function shownSince(
  before: PageReading | null | undefined,
  now: PageReading,
  { written, isOther }: { readonly written: readonly Entry[]; readonly isOther: boolean },
): ShownSince {
  const known = before ? partsOn(before).map(part => shownText(part)) : []
  // Some lists are always there, and change with much that is done.
  const isOldList = ({ role, ref }: SnapshotElement) => LISTS.has(role) && before?.elements.has(ref)
  const isNew = (part: SnapshotElement) => !['', ...known].includes(shownText(part)) && !isOldList(part)
  const parts = partsOn(now).filter(part => part.ref && isNew(part))
  const said = parts.filter(({ role }) => !LISTS.has(role))
  const outlinesOf = (shown: readonly SnapshotElement[]) =>
    shown.map(({ ref }) => pageOutline(now, { ref }, MAX_OUTLINE)).join('\n')
  const outline = () => {
    if (isOther) return pageOutline(now, {}, MAX_PAGE) ?? ''
    const texts = written.map(({ value }) => value.trim())
    const news = newParts(before ?? undefined, now, texts, isPart).filter(part => !isOldList(part))
    const all = outlinesOf(news)
    return all.length <= MAX_OUTLINE ? all : outlinesOf(parts)
  }
  return {
    outline: outline(),
    words: said.map(part => shownText(part, MAX_WORDS)).join('\n'),
  }
}

const MESSAGES: ReadonlySet<string> = new Set(['alert', 'status'])
const LISTS: ReadonlySet<string> = new Set(['menu', 'listbox'])

function isPart(each: SnapshotElement): boolean {
  return isDialog(each) || MESSAGES.has(each.role) || LISTS.has(each.role)
}

function partsOn({ root }: PageReading): readonly SnapshotElement[] {
  return elementsIn(root).filter(each => isPart(each) && !elementsAround(each).some(isPart))
}
