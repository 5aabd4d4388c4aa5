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

/**
 * Whether others of its kind stand beside an element: then it's one section, and they are the others. They have titles,
 * unless nothing on the page has.
 */
function isOneOfMany(section: HtmlNode, text: PageText): boolean {
  const kindOf = (node: HtmlNode) =>
    node.tag === 'section' ? node.tag : node.attrs.get('class')?.replace(/\d+/g, '')
  const kind = kindOf(section)
  if (!kind || !section.parent) return false
  for (const other of section.parent.eachChild()) {
    if (typeof other === 'string' || other.position === section.position || kindOf(other) !== kind) continue
    if (text.hasTitles ? titleOf(other) : text.lengthOf(other)) return true
  }
  return false
}

/** Only with nearly all of the text may an element leave out headings: what stands under them belongs to the page. */
function smallest(root: HtmlNode, text: PageText): HtmlNode {
  let found = root
  let next = text.largestIn(root)
  while (next && text.shareOf(next) > MOST && text.lengthOf(next) > MIN_LENGTH) {
    if (isOneOfMany(next, text)) break
    if (CONTAINERS.has(next.tag) && (text.hasHeadings(next) || text.shareOf(next) > NEARLY_ALL)) found = next
    next = text.largestIn(next)
  }
  return found
}
