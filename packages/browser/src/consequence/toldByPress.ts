import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { followed, isRealLink, pressedWith } from './classifyActivation.ts'
import type { ConsequenceVerdict } from './verdict.ts'

/** What a page may tell its site for a press, by what was pressed. */
export interface ToldByPress {
  /** By the address of each link what following it does, as it was judged with its text. */
  readonly links?: ReadonlyMap<string, ConsequenceVerdict>
  /** Many a site keeps which parts of its page are open. */
  readonly tells?: 'open' | 'closed'
}

export function toldByPress(element: SnapshotElement, page: PageState): ToldByPress {
  const { role, flags } = element
  if (role === 'tab' || role === 'treeitem') return { tells: 'open' }
  const links = new Map<string, ConsequenceVerdict>()
  for (const link of pressedWith(element).filter(isRealLink)) {
    if (page.kind !== 'page' || !URL.canParse(link.url, page.url)) continue
    links.set(new URL(link.url, page.url).href.replace(/#.*/s, ''), followed(link, page))
  }
  if (links.size > 0) return { links }
  return flags.includes('opens') || flags.includes('expanded') ? { tells: 'closed' } : {}
}
