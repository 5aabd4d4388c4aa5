import type { HtmlNode } from './html/HtmlNode.ts'
import { PageText } from './PageText.ts'
import { titleOf } from './titleOf.ts'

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

/**
 * The page's title in front of its content, if it stands there. A page that names its main part says itself what
 * belongs to it; else what follows the title does, such as the line that says what a command is for.
 */
export function titleBefore(content: HtmlNode): HtmlNode | undefined {
  const text = PageText.of(content)
  return text.main ? undefined : text.titleBefore(content)
}

/** Whether others of its kind stand beside an element, with titles: then it's one section, and they are the others. */
function isOneOfMany(section: HtmlNode): boolean {
  const kindOf = (node: HtmlNode) => (node.tag === 'section' ? node.tag : node.attrs.get('class'))
  const kind = kindOf(section)
  if (!kind || !section.parent) return false
  for (const other of section.parent.eachChild()) {
    const isOther = typeof other !== 'string' && other.position !== section.position
    if (isOther && kindOf(other) === kind && titleOf(other)) return true
  }
  return false
}

/** Only with nearly all of the text may an element leave out headings: what stands under them belongs to the page. */
function smallest(root: HtmlNode, text: PageText): HtmlNode {
  let found = root
  let next = text.largestIn(root)
  while (next && text.shareOf(next) > MOST && text.lengthOf(next) > MIN_LENGTH) {
    const hasHeadings = text.hasHeadings(next)
    if (!hasHeadings && isOneOfMany(next)) break
    if (CONTAINERS.has(next.tag) && (hasHeadings || text.shareOf(next) > NEARLY_ALL)) found = next
    next = text.largestIn(next)
  }
  return found
}
