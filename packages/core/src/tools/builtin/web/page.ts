import { type HtmlNode, hasClass, textOf } from './html/HtmlNode.ts'
import { parseHtml } from './html/parseHtml.ts'
import { absoluteAddress, namedBase } from './LinkResolver.ts'
import { mainContent } from './mainContent.ts'
import { contentToMarkdown, toMarkdown } from './toMarkdown.ts'
import { onOneLine } from './whiteSpace.ts'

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
  const markdown = selected ? toMarkdown(selected, base) : contentToMarkdown(mainContent(root), base)
  return { ...about, markdown }
}

export function pageMeta(root: HtmlNode): PageMetadata {
  let titleElement: HtmlNode | undefined
  let ogTitle = ''
  let description = ''
  let published = ''
  let canonical = ''
  root.walk(node => {
    const { tag } = node
    if (tag === 'title') titleElement ??= node
    if (tag === 'time') published ||= node.attrs.get('datetime') ?? ''
    if (tag === 'link') {
      const { attrs } = node
      if (attrs.get('rel')?.toLowerCase() === 'canonical') canonical ||= attrs.get('href') ?? ''
    }
    if (tag !== 'meta') return
    const { attrs } = node
    const content = attrs.get('content') ?? ''
    switch ((attrs.get('property') ?? attrs.get('name'))?.toLowerCase()) {
      case 'og:title':
        ogTitle ||= content
        break
      case 'description':
      case 'og:description':
        description ||= content
        break
      case 'article:published_time':
      case 'date':
      case 'pubdate':
        published ||= content
    }
  })
  const title = onOneLine(ogTitle || (titleElement ? textOf(titleElement) : ''))
  return { title, description: description.trim(), published, canonical }
}

function select(root: HtmlNode, selector: string): HtmlNode | undefined {
  const name = selector.slice(1)
  if (selector.startsWith('#')) return root.find(node => node.attrs.get('id') === name)
  if (selector.startsWith('.')) return root.find(node => hasClass(node, name))
  const tag = selector.toLowerCase()
  return root.find(node => node.tag === tag)
}
