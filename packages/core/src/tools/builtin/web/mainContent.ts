import { decodeEntities } from './html/entities.ts'
import type { HtmlNode } from './html/HtmlNode.ts'
import { BOILERPLATE, RAW } from './html/tags.ts'

/** Below this much text no element is taken for the content of its own accord. */
const MIN_SCORE = 400
const MIN_TEXT = 25
const TEXT_ELEMENTS: ReadonlySet<string> = new Set(['p', 'pre', 'li'])

const BOILER_ROLES: ReadonlySet<string> = new Set([
  'navigation',
  'banner',
  'contentinfo',
  'complementary',
  'dialog',
])

const BOILER_ATTR =
  /(?:^|[\s_-])(?:nav|navbar|menu|footer|sidebar|cookie|consent|banner|subscribe|newsletter|share|social|related|breadcrumb|advert|ads?|promo|popup|modal|skip)(?:$|[\s_-])/i

/** Whether an element is furniture of the page: navigation, advertisements, hidden parts and the like. */
export function isBoilerplate(node: HtmlNode): boolean {
  const { tag, attrs } = node
  if (BOILERPLATE.has(tag) || (tag === 'header' && node.parent?.tag !== 'article')) return true
  if (attrs.size === 0) return false
  return (
    BOILER_ROLES.has(attrs.get('role') ?? '') ||
    attrs.get('aria-hidden') === 'true' ||
    attrs.has('hidden') ||
    BOILER_ATTR.test(`${attrs.get('class') ?? ''} ${attrs.get('id') ?? ''}`)
  )
}

/** The element that holds what the page is about, as its structure says or else the density of its text. */
export function mainContent(root: HtmlNode): HtmlNode {
  let main: HtmlNode | undefined
  let body: HtmlNode | undefined
  const articles: HtmlNode[] = []
  root.walk(node => {
    const { tag } = node
    if (tag === 'main' || node.attrs.get('role') === 'main') main ??= node
    else if (tag === 'article') articles.push(node)
    else if (tag === 'body') body ??= node
  })
  return main ?? (articles.length === 1 ? articles[0] : undefined) ?? densest(root) ?? body ?? root
}

/** Every longer text counts for the element that holds it, and half for the one around that. Furniture never wins. */
function densest(root: HtmlNode): HtmlNode | undefined {
  const scores = new Map<number, { readonly node: HtmlNode; score: number }>()
  const add = (node: HtmlNode | undefined, score: number) => {
    if (!node) return
    const entry = scores.get(node.position) ?? { node, score: 0 }
    entry.score += score
    scores.set(node.position, entry)
  }
  for (const { node, length } of longTexts(root)) {
    add(node.parent, length)
    add(node.parent?.parent, length / 2)
  }
  let best: { readonly node?: HtmlNode; readonly score: number } = { score: MIN_SCORE }
  for (const entry of scores.values()) {
    if (entry.score > best.score && !isBoilerplate(entry.node)) best = entry
  }
  return best.node
}

/** Paragraphs, code and list items of some length, in the page's order. White space around their text doesn't count. */
function longTexts(root: HtmlNode): { readonly node: HtmlNode; readonly length: number }[] {
  const found: { readonly node: HtmlNode; readonly length: number }[] = []
  let read = 0

  /** Where the text begins and ends, counted from the beginning of the page's text. */
  const measure = (node: HtmlNode): readonly [number, number] => {
    let begin = Number.POSITIVE_INFINITY
    let end = 0
    if (RAW.has(node.tag)) return [begin, end]
    for (const child of node.eachChild()) {
      const [first, last] = typeof child === 'string' ? measureText(decodeEntities(child)) : measure(child)
      begin = Math.min(begin, first)
      end = Math.max(end, last)
    }
    if (end - begin >= MIN_TEXT && TEXT_ELEMENTS.has(node.tag)) found.push({ node, length: end - begin })
    return [begin, end]
  }

  const measureText = (text: string): readonly [number, number] => {
    const begin = read
    read += text.length
    const leading = text.length - text.trimStart().length
    return leading === text.length
      ? [Number.POSITIVE_INFINITY, 0]
      : [begin + leading, begin + text.trimEnd().length]
  }

  root.walk(node => {
    if (!TEXT_ELEMENTS.has(node.tag)) return true
    measure(node)
    return false
  })
  return found.sort((a, b) => a.node.position - b.node.position)
}
