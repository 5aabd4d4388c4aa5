import { isBoilerplate } from './furniture.ts'
import { HtmlNode, type PageParts, TEXT } from './html/HtmlNode.ts'
import { BOILERPLATE, RAW } from './html/tags.ts'

/**
 * What a page has for its reader: which elements are furniture, and how much text the others hold. It's worked out for
 * the whole page at once, since each element would else be read again for every element around it.
 */
export class PageText {
  static readonly #known = new WeakMap<PageParts, PageText>()
  readonly #page: PageParts
  readonly #lengths: Uint32Array
  readonly #isLeftOut: Uint8Array
  readonly #holdsHeading: Uint8Array

  static of({ page }: HtmlNode): PageText {
    const text = PageText.#known.get(page) ?? new PageText(page)
    PageText.#known.set(page, text)
    return text
  }

  private constructor(page: PageParts) {
    const count = page.ends[0] ?? 0
    this.#page = page
    this.#lengths = new Uint32Array(count)
    this.#isLeftOut = new Uint8Array(count)
    this.#holdsHeading = new Uint8Array(count)
    const doubtful = this.#measureTexts()
    this.#addUp()
    this.#leaveOut(doubtful.filter(part => !this.#isPage(part)))
  }

  /** How many characters an element holds, without those of the furniture in it. */
  lengthOf({ position }: Pick<HtmlNode, 'position'>): number {
    return this.#lengths[position] ?? 0
  }

  /** The part of the page's text that an element holds, from 0 to 1. */
  shareOf(node: Pick<HtmlNode, 'position'>): number {
    return this.lengthOf(node) / (this.#lengths[0] || 1)
  }

  /** The element with the most text of those that stand directly in another one. */
  largestIn({ position, end }: HtmlNode): HtmlNode | undefined {
    const { kinds, ends } = this.#page
    let largest = 0
    let most = 0
    let part = position + 1
    while (part < end) {
      const isElement = kinds[part] !== TEXT
      const length = this.#lengths[part] ?? 0
      if (isElement && length > most) {
        largest = part
        most = length
      }
      part = isElement ? (ends[part] ?? end) : part + 1
    }
    return largest ? new HtmlNode(this.#page, largest) : undefined
  }

  /** Whether an element is furniture or holds no text for a reader. */
  isLeftOut(position: number): boolean {
    return this.#isLeftOut[position] === 1
  }

  /** Gives the elements that are furniture unless the page itself stands in them. */
  #measureTexts(): readonly number[] {
    const { html, kinds, kindList, begins, ends } = this.#page
    const byName = kindList.map(({ tag }) => NAMES.get(tag))
    const doubtful: number[] = []
    const end = ends[0] ?? 0
    let part = 1
    while (part < end) {
      const kind = kinds[part] ?? TEXT
      const begin = begins[part] ?? 0
      const named = byName[kind]
      if (kind === TEXT) this.#lengths[part] = lengthBetween(html, begin, ends[part] ?? 0)
      if (named === 'heading' || kindList[kind]?.tag === 'main') this.#markHolders(part)
      if (named === 'left out') {
        this.#isLeftOut[part] = 1
        part = ends[part] ?? end
        continue
      }
      if (
        kind !== TEXT &&
        named !== 'page' &&
        (named || begin) &&
        isBoilerplate(new HtmlNode(this.#page, part))
      )
        doubtful.push(part)
      part++
    }
    return doubtful
  }

  #markHolders(heading: number): void {
    const { parents } = this.#page
    for (let part = heading; part && !this.#holdsHeading[part]; part = parents[part] ?? 0) {
      this.#holdsHeading[part] = 1
    }
  }

  /**
   * Some servers write whole pages into one form, and what surrounds a page is often named after the sidebar that it
   * leaves room for.
   */
  #isPage(part: number): boolean {
    const { kinds, kindList } = this.#page
    if (this.shareOf({ position: part }) <= 0.5) return false
    return kindList[kinds[part] ?? TEXT]?.tag === 'form' || this.#holdsHeading[part] === 1
  }

  /** Whatever an element holds stands behind it, so that from the end on each is complete when it's added. */
  #addUp(): void {
    const { parents } = this.#page
    const lengths = this.#lengths
    for (let part = lengths.length - 1; part > 0; part--) {
      const parent = parents[part] ?? 0
      lengths[parent] = (lengths[parent] ?? 0) + (lengths[part] ?? 0)
    }
  }

  #leaveOut(furniture: readonly number[]): void {
    if (!furniture.length) return
    const { kinds, ends } = this.#page
    let end = 0
    for (const part of furniture) {
      this.#isLeftOut[part] = 1
      if (part >= end) this.#lengths.fill(0, part, ends[part])
      end = Math.max(end, ends[part] ?? 0)
    }
    for (let part = 0; part < this.#lengths.length; part++) if (kinds[part] !== TEXT) this.#lengths[part] = 0
    this.#addUp()
  }
}

/** The elements of which the name tells something. */
const NAMES: ReadonlyMap<string, 'left out' | 'doubtful' | 'heading' | 'page'> = new Map([
  ...[...RAW, ...BOILERPLATE, 'title'].map(tag => [tag, 'left out'] as const),
  ...['form', 'header'].map(tag => [tag, 'doubtful'] as const),
  ...['h1', 'article'].map(tag => [tag, 'heading'] as const),
  ...['html', 'body', 'main'].map(tag => [tag, 'page'] as const),
])

/** The length of a text without the white space at its ends. */
function lengthBetween(html: string, begin: number, end: number): number {
  let first = begin
  let last = end
  while (first < last && html.charCodeAt(first) <= BLANK) first++
  while (first < last && html.charCodeAt(last - 1) <= BLANK) last--
  return last - first
}

const BLANK = 32
