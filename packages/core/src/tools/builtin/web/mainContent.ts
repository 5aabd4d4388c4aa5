import type { HtmlNode } from './html/HtmlNode.ts'
import { PageText } from './PageText.ts'

/** Elements that may stand for a page. One paragraph or one list never does, however long it is. */
const CONTAINERS: ReadonlySet<string> = new Set(
  'html body main article section div form center td'.split(' '),
)

const HEADING = /^h[1-6]$/

/**
 * The element that holds what the page is about: what the page itself names its main part, or its only article when
 * that has most of the text. Else it's the smallest element that has.
 */
export function mainContent(root: HtmlNode): HtmlNode {
  const text = PageText.of(root)
  const articles: HtmlNode[] = []
  const headings: number[] = []
  let main: HtmlNode | undefined
  root.walk(node => {
    if (text.isLeftOut(node.position)) return false
    const { tag } = node
    if (tag === 'main' || node.attrs.get('role') === 'main') main ??= node
    else if (tag === 'article') articles.push(node)
    else if (HEADING.test(tag)) headings.push(node.position)
    return true
  })
  if (main && text.lengthOf(main)) return main
  const [article, ...others] = articles
  return article && !others.length && text.shareOf(article) > MOST ? article : smallest(root, headings)
}

const MOST = 0.5
const NEARLY_ALL = 0.9

/** Shorter pages are read whole. */
const MIN_LENGTH = 400

/** Only with nearly all of the text may an element leave out headings: what stands under them belongs to the page. */
function smallest(root: HtmlNode, headings: readonly number[]): HtmlNode {
  const text = PageText.of(root)
  const first = headings[0] ?? Number.POSITIVE_INFINITY
  const last = headings.at(-1) ?? 0
  let found = root
  let next = text.largestIn(root)
  while (next && text.shareOf(next) > MOST && text.lengthOf(next) > MIN_LENGTH) {
    const hasHeadings = next.position < first && last < next.end
    if (CONTAINERS.has(next.tag) && (hasHeadings || text.shareOf(next) > NEARLY_ALL)) found = next
    next = text.largestIn(next)
  }
  return found
}
