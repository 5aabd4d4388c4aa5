import type { PageState } from '../session/BrowserSession.ts'
import { questionAround } from '../session/partsAround.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { asksNoMore } from './asksNoMore.ts'
import { followed, isRealLink, labelsOf, pressedWith } from './classifyActivation.ts'
import { normalizeLabel } from './phrases.ts'
import type { ConsequenceVerdict } from './verdict.ts'
import { DECLINES } from './words/index.ts'

/** What a page may tell its site for a press, by what was pressed. */
export interface ToldByPress {
  /** By the address of each link what following it does, as it was judged with its text. */
  readonly links?: ReadonlyMap<string, ConsequenceVerdict>
  /** Many a site keeps which parts of its page are open. */
  readonly tells?: 'open' | 'closed'
  /** It is the "No" to "Do you really want to do that?". */
  readonly declines?: boolean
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
  const names = labelsOf(element).map(normalizeLabel)
  const question = names.length > 0 && names.every(DECLINES) ? questionAround(element) : ''
  if (question && asksNoMore(question, { name: '', things: [] })) return { declines: true }
  return flags.includes('opens') || flags.includes('expanded') ? { tells: 'closed' } : {}
}
