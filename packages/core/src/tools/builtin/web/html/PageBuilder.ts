import { type PageParts, TEXT } from './HtmlNode.ts'
import type { Tag } from './readTag.ts'
import { AUTO_CLOSE, BLOCKS_CLOSE_P, RAW, VOID } from './tags.ts'

/** Elements further down stand beside each other, so that whoever reads the page may do so recursively. */
const MAX_DEPTH = 512

/** Unlike the other raw elements, drawings and formulas may be empty and end with their own start tag. */
const MAY_END_ITSELF: ReadonlySet<string> = new Set(['svg', 'math'])

/** What the builder knows of the elements of one name. */
interface Kind {
  readonly tag: string
  readonly number: number
  /** How many are open. An end tag of which none is open needs no search. */
  open: number
  /** Its start tag ends the current element when that is one of these. */
  readonly closes: readonly string[]
  readonly isRaw: boolean
  readonly isVoid: boolean
}

/** Puts the tags and texts of a page, given in their order, into their places. */
export class PageBuilder {
  readonly #parts: PageParts
  readonly #kinds: Kind[] = []
  readonly #kindsByName = new Map<string, Kind>()
  #count = 0
  /** The open elements, from the root to the current one. */
  readonly #open: Uint32Array
  #depth = 0

  constructor(html: string) {
    const most = mostParts(html)
    const list = () => new Uint32Array(most)
    this.#parts = {
      html,
      kinds: list(),
      kindList: this.#kinds,
      parents: list(),
      begins: list(),
      ends: list(),
    }
    this.#open = list()
    this.#kindOf('#text')
    this.#enter(this.#kindOf('#root'), 0)
  }

  addText(begin: number, end: number): void {
    if (begin < end) this.#add(TEXT, begin, end)
  }

  /** Gives the place where the page goes on. */
  addTag({ name, isEnd, isClosed, attributes, end }: Tag): number {
    const kind = this.#kindOf(name)
    if (isEnd) {
      if (kind.open) while (this.#close() !== kind);
      return end
    }
    for (const tag of kind.closes) {
      if (this.#current()?.tag === tag) this.#close()
    }
    if (kind.isRaw && !(isClosed && MAY_END_ITSELF.has(kind.tag))) return this.#addRaw(kind, attributes, end)
    if (isClosed || kind.isVoid) this.#add(kind.number, attributes)
    else this.#enter(kind, attributes)
    return end
  }

  finish(): PageParts {
    while (this.#depth) this.#close()
    return this.#parts
  }

  #add(kind: number, begin: number, end = this.#count + 1, parent = this.#holder()): number {
    const { kinds, parents, begins, ends } = this.#parts
    const part = this.#count++
    kinds[part] = kind
    parents[part] = parent
    begins[part] = begin
    ends[part] = end
    return part
  }

  #enter(kind: Kind, attributes: number): void {
    this.#open[this.#depth] = this.#add(kind.number, attributes)
    this.#depth++
    kind.open++
  }

  #holder(): number {
    return this.#open[Math.min(this.#depth, MAX_DEPTH) - 1] ?? 0
  }

  #current(): Kind | undefined {
    return this.#kinds[this.#parts.kinds[this.#open[this.#depth - 1] ?? 0] ?? TEXT]
  }

  #close(): Kind | undefined {
    const kind = this.#current()
    if (kind) kind.open--
    this.#depth--
    if (this.#depth < MAX_DEPTH) this.#parts.ends[this.#open[this.#depth] ?? 0] = this.#count
    return kind
  }

  /** What such an element holds isn't markup. Without an end tag that is the rest of the page. */
  #addRaw(kind: Kind, attributes: number, begin: number): number {
    const { html } = this.#parts
    const endTag = new RegExp(`</${kind.tag}`, 'gi')
    endTag.lastIndex = begin
    const found = endTag.exec(html)
    const bracket = found ? html.indexOf('>', endTag.lastIndex) : -1
    const contentEnd = found && bracket >= 0 ? found.index : html.length
    const element = this.#add(kind.number, attributes)
    if (kind.tag === 'textarea' && begin < contentEnd) {
      this.#add(TEXT, begin, contentEnd, element)
      this.#parts.ends[element] = this.#count
    }
    return bracket < 0 ? html.length : bracket + 1
  }

  #kindOf(name: string): Kind {
    let kind = this.#kindsByName.get(name)
    if (!kind) {
      const tag = name.toLowerCase()
      kind = tag === name ? createKind(tag, this.#kinds.length) : this.#kindOf(tag)
      if (tag === name) this.#kinds.push(kind)
      this.#kindsByName.set(name, kind)
    }
    return kind
  }
}

/** Every tag may add an element and the text in front of it, and together they take four characters at least. */
function mostParts(html: string): number {
  let tags = 0
  for (let at = html.indexOf('<'); at >= 0; at = html.indexOf('<', at + 1)) tags++
  return Math.min(2 * tags, Math.ceil(html.length / 2)) + 2
}

function createKind(tag: string, number: number): Kind {
  const closes = AUTO_CLOSE.get(tag) ?? (BLOCKS_CLOSE_P.has(tag) ? PARAGRAPH : NOTHING)
  return { tag, number, open: 0, closes, isRaw: RAW.has(tag), isVoid: VOID.has(tag) }
}

const PARAGRAPH = ['p']
const NOTHING: readonly string[] = []
