import type { HtmlNode } from './html/HtmlNode.ts'

/**
 * A page can name a long address for itself and then hold a million short links, each of which becomes as long.
 * Past this many characters links have no address.
 */
const MAX_CHARACTERS = 16 * 1024 * 1024

/** What it costs to take an address apart, in characters that could have been written meanwhile. */
const PARSING = 150

/** A plain address below that of the page. Most are, and need no parsing. */
const PLAIN = /^[\w~-][\w~/-]*(?:\.[\w~-][\w~/-]*)*$/

/** Makes the links of a page absolute. */
export class LinkResolver {
  readonly #base: string
  /** The beginning of the addresses beside the page, as far as it has such. */
  readonly #folder: string | undefined
  readonly #known = new Map<string, string | undefined>()
  #left = MAX_CHARACTERS

  constructor(base: string) {
    this.#base = base
    this.#folder = absoluteAddress('.', base)
  }

  /** Gives nothing when the address isn't one of the web. */
  resolve(href: string | undefined): string | undefined {
    if (href === undefined || this.#left < 0) return undefined
    this.#left -= this.#base.length + href.length
    if (this.#folder && PLAIN.test(href)) return this.#folder + href
    if (!this.#known.has(href)) {
      this.#left -= PARSING
      this.#known.set(href, absoluteAddress(href, this.#base))
    }
    return this.#known.get(href)
  }
}

/** The address that a page names, in its head, for its links to count from. Most name none. */
export function namedBase(root: HtmlNode, url: string): string | undefined {
  const found = root.find(node => node.tag === 'body' || (node.tag === 'base' && node.attrs.has('href')))
  const href = found?.tag === 'base' ? found.attrs.get('href') : undefined
  return href === undefined ? undefined : absoluteAddress(href, url)
}

export function absoluteAddress(href: string, base: string): string | undefined {
  // A failing constructor is slow, and a page may have many broken links.
  if (!URL.canParse(href, base)) return undefined
  const { protocol, href: address } = new URL(href, base)
  return protocol === 'https:' || protocol === 'http:' ? address : undefined
}
