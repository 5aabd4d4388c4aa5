import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { isAddress } from './linkAddress.ts'

/** What a page may tell its site for a press, by what was pressed. */
export interface ToldByPress {
  /** The address of a link, which was judged with its text before the press. */
  readonly link?: string
  /** Many a site keeps which parts of its page are open. */
  readonly tells?: 'open' | 'closed'
}

export function toldByPress({ role, url, flags }: SnapshotElement, page: PageState): ToldByPress {
  if (role === 'tab' || role === 'treeitem') return { tells: 'open' }
  if (role === 'link' && page.kind === 'page' && url && isAddress(url) && URL.canParse(url, page.url)) {
    return { link: new URL(url, page.url).href.replace(/#.*/s, '') }
  }
  return flags.includes('opens') || flags.includes('expanded') ? { tells: 'closed' } : {}
}
