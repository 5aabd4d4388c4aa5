import { type HtmlNode, hasClass, textOf } from './html/HtmlNode.ts'
import { parseHtml } from './html/parseHtml.ts'
import { onOneLine } from './html/whiteSpace.ts'
import { absoluteAddress, namedBase } from './LinkResolver.ts'
import { mainContent, titleBefore } from './mainContent.ts'
import { contentToMarkdown, toMarkdown } from './toMarkdown.ts'

/** What a page says of itself; a text is empty where it says nothing. */
export interface PageMetadata {
  readonly title: string
  readonly description: string
  readonly published: string
  readonly canonical: string
}

export interface PageMarkdown extends Omit<PageMetadata, 'canonical'> {
  readonly markdown: string
}

/** Reads the main content of a page, or the element that a selector names: "#id", ".class" or a tag name. */
export function pageToMarkdown(html: string, url: string, selector = ''): PageMarkdown {
  const root = parseHtml(html)
  const { canonical, ...about } = pageMeta(root)
  const base = namedBase(root, url) ?? ((canonical && absoluteAddress(canonical, url)) || url)
  const selected = selector ? select(root, selector) : undefined
  if (selected) return { ...about, markdown: toMarkdown(selected, base) }
  const content = mainContent(root)
  return { ...about, markdown: contentToMarkdown(content, base, titleBefore(content)) }
}

export function pageMeta(root: HtmlNode): PageMetadata {
  const meta = { title: '', description: '', published: '', canonical: '' }
  let titleElement: HtmlNode | undefined
  root.walk(node => {
    const { tag } = node
    if (tag === 'title') titleElement ??= node
    if (tag === 'time') meta.published ||= attr(node, 'datetime')
    if (tag === 'link' && attr(node, 'rel').toLowerCase() === 'canonical') {
      meta.canonical ||= attr(node, 'href')
    }
    if (tag !== 'meta') return
    const name = node.attrs.get('property') ?? attr(node, 'name')
    const member = META_NAMES.get(name.toLowerCase())
    if (member) meta[member] ||= attr(node, 'content')
  })
  const title = onOneLine(meta.title || (titleElement ? textOf(titleElement) : ''))
  return { ...meta, title, description: meta.description.trim() }
}

const META_NAMES: ReadonlyMap<string, keyof PageMetadata> = new Map([
  ['og:title', 'title'],
  ['description', 'description'],
  ['og:description', 'description'],
  ['article:published_time', 'published'],
  ['date', 'published'],
  ['pubdate', 'published'],
])

function attr(node: HtmlNode, name: string): string {
  return node.attrs.get(name) ?? ''
}

function select(root: HtmlNode, selector: string): HtmlNode | undefined {
  const name = selector.slice(1)
  if (selector.startsWith('#')) return root.find(node => node.attrs.get('id') === name)
  if (selector.startsWith('.')) return root.find(node => hasClass(node, name))
  const tag = selector.toLowerCase()
  return root.find(node => node.tag === tag)
}
