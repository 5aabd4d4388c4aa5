import { decodeEntities } from './html/entities.ts'
import type { HtmlNode } from './html/HtmlNode.ts'
import { parseHtml } from './html/parseHtml.ts'
import { TextBuilder } from './html/TextBuilder.ts'
import { BLOCK_TAGS, RAW } from './html/tags.ts'
import { collapsed } from './html/whiteSpace.ts'
import { LinkResolver, namedBase } from './LinkResolver.ts'

const MAX_TEXT = 140

export interface PageLink {
  readonly text: string
  /** An absolute http or https address. */
  readonly href: string
}

/** The links of a page in its order, furniture included. Of links to one address the first counts. */
export function pageLinks(html: string, url: string): PageLink[] {
  const root = parseHtml(html)
  const resolver = new LinkResolver(namedBase(root, url) ?? url)
  // Links may hold links, so the page's text is read once, on one line, and each link knows its part of it.
  const found = new Map<string, { readonly begin: number; end: number }>()
  const line = new TextBuilder()
  let length = 0
  let endsBlank = false

  const addText = (text: string) => {
    const all = collapsed(text)
    const piece = endsBlank && all.startsWith(' ') ? all.slice(1) : all
    if (!piece) return
    line.add(piece)
    length += piece.length
    endsBlank = piece.endsWith(' ')
  }

  const read = (node: HtmlNode) => {
    if (RAW.has(node.tag)) return
    const href = node.tag === 'a' && node.attrs.get('href')
    const address = href ? resolver.resolve(href) : undefined
    const link = address && !found.has(address) ? { begin: length, end: length } : undefined
    if (address && link) found.set(address, link)
    const standsApart = node.tag === 'br' || BLOCK_TAGS.has(node.tag)
    if (standsApart) addText(' ')
    for (const child of node.eachChild()) {
      if (typeof child === 'string') addText(decodeEntities(child))
      else read(child)
    }
    if (standsApart) addText(' ')
    if (link) link.end = length
  }

  read(root)
  const { text } = line
  return Array.from(found, ([href, { begin, end }]) => ({
    text: text.slice(begin, end).trim().slice(0, MAX_TEXT),
    href,
  }))
}
