import type { HtmlNode } from './html/HtmlNode.ts'
import { PageText } from './PageText.ts'

/** Elements that may stand for a page. One paragraph or one list never does, however long it is. */
const CONTAINERS: ReadonlySet<string> = new Set(
  'html body main article section div form center td'.split(' '),
)

const MOST = 0.5
const NEARLY_ALL = 0.9

/** Shorter pages are read whole. */
const MIN_LENGTH = 400

/**
 * The element that holds what the page is about: what the page itself names its main part, or its only article when
 * that has most of the text. Else it's the smallest element that has.
 */
export function mainContent(root: HtmlNode): HtmlNode {
  const text = PageText.of(root)
  const { main, onlyArticle } = text
  if (main) return main
  return onlyArticle && text.shareOf(onlyArticle) > MOST ? onlyArticle : smallest(root, text)
}

/** Only with nearly all of the text may an element leave out headings: what stands under them belongs to the page. */
function smallest(root: HtmlNode, text: PageText): HtmlNode {
  let found = root
  let next = text.largestIn(root)
  while (next && text.shareOf(next) > MOST && text.lengthOf(next) > MIN_LENGTH) {
    if (CONTAINERS.has(next.tag) && (text.hasHeadings(next) || text.shareOf(next) > NEARLY_ALL)) found = next
    next = text.largestIn(next)
  }
  return found
}
