import { isBoilerplate } from './furniture.ts'
import { HtmlNode, type PageParts, TEXT } from './html/HtmlNode.ts'
import { BOILERPLATE, RAW } from './html/tags.ts'
import { HEADINGS } from './titleOf.ts'

/**
 * What a page has for its reader: which elements are furniture, and how much text the others hold. It's worked out for
 * the whole page at once, since each element would else be read again for every element around it.
 */
export class PageText {
  static readonly #known = new WeakMap<PageParts, PageText>()
  readonly #page: PageParts
  readonly #lengths: Uint32Array
  readonly #isLeftOut: Uint8Array
  readonly #holdsTitle: Uint8Array
  /** The elements that are furniture unless the page itself stands in them. */
  readonly #doubtful: number[] = []
  readonly #mains: number[] = []
  readonly #articles: number[] = []
  readonly #headings: number[] = []
  readonly #firstHeading: number | undefined
  readonly #lastHeading: number | undefined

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
    this.#holdsTitle = new Uint8Array(count)
    this.#measureTexts()
    this.#addUp()
    this.#leaveOut(this.#doubtful.filter(part => !this.#isPage(part)))
    const hasText = (part: number) => this.#lengths[part] !== 0
    this.#firstHeading = this.#headings.find(hasText)
    this.#lastHeading = this.#headings.findLast(hasText)
  }

  /** What the page itself names its main part. */
  get main(): HtmlNode | undefined {
    const main = this.#mains.find(part => this.#lengths[part])
    return main === undefined ? undefined : new HtmlNode(this.#page, main)
  }

  /** The article of a page that has one only. */
  get onlyArticle(): HtmlNode | undefined {
    const [article, ...others] = this.#articles.filter(part => this.#lengths[part])
    return article === undefined || others.length ? undefined : new HtmlNode(this.#page, article)
  }

  /** The page's title, where it stands in front of an element. */
  titleBefore({ position }: HtmlNode): HtmlNode | undefined {
    const { kinds, kindList } = this.#page
    let title: number | undefined
    let highest = 'h7'
    for (const part of this.#headings) {
      const tag = kindList[kinds[part] ?? TEXT]?.tag ?? ''
      if (tag < highest && this.#lengths[part]) [title, highest] = [part, tag]
    }
    return title !== undefined && title < position ? new HtmlNode(this.#page, title) : undefined
  }

  /** Whether the page has any headings. */
  get hasTitles(): boolean {
    return this.#firstHeading !== undefined
  }

  /** Whether all headings of the page stand in an element. */
  hasHeadings({ position, end }: HtmlNode): boolean {
    return position <= (this.#firstHeading ?? position) && (this.#lastHeading ?? position) < end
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

  #measureTexts(): void {
    const { html, kinds, kindList, begins, ends } = this.#page
    const roles = kindList.map(({ tag }) => ROLES.get(tag))
    const end = ends[0] ?? 0
    let part = 1
    while (part < end) {
      const kind = kinds[part] ?? TEXT
      const begin = begins[part] ?? 0
      const role = roles[kind]
      if (kind === TEXT) this.#lengths[part] = lengthBetween(html, begin, ends[part] ?? 0)
      else if (role === 'left out') this.#isLeftOut[part] = 1
      else if (role || begin) this.#note(new HtmlNode(this.#page, part), role)
      part = role === 'left out' ? (ends[part] ?? end) : part + 1
    }
  }

  #note(node: HtmlNode, role: Role | undefined): void {
    const { position, tag } = node
    if (role === 'heading') this.#headings.push(position)
    if (tag === 'article') this.#articles.push(position)
    if (tag === 'main' || node.attrs.get('role') === 'main') this.#mains.push(position)
    if (TITLES.has(tag)) this.#markHolders(position)
    if (role !== 'page' && isBoilerplate(node, this.#isInMain(position))) this.#doubtful.push(position)
  }

  #isInMain(part: number): boolean {
    return part < (this.#page.ends[this.#mains.at(-1) ?? 0] ?? 0) && this.#mains.length > 0
  }

  #markHolders(title: number): void {
    const { parents } = this.#page
    for (let part = title; part && !this.#holdsTitle[part]; part = parents[part] ?? 0) {
      this.#holdsTitle[part] = 1
    }
  }

  /**
   * Some servers write whole pages into one form, and what surrounds a page is often named after the sidebar that it
   * leaves room for.
   */
  #isPage(part: number): boolean {
    const { kinds, kindList } = this.#page
    if (this.shareOf({ position: part }) <= 0.5) return false
    return kindList[kinds[part] ?? TEXT]?.tag === 'form' || this.#holdsTitle[part] === 1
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

type Role = 'left out' | 'doubtful' | 'heading' | 'page'

/** What the names of some elements tell. */
const ROLES: ReadonlyMap<string, Role> = new Map([
  ...[...RAW, ...BOILERPLATE, 'title'].map(tag => [tag, 'left out'] as const),
  ...['form', 'header', 'article', 'aside'].map(tag => [tag, 'doubtful'] as const),
  ...[...HEADINGS].map(tag => [tag, 'heading'] as const),
  ...['html', 'body', 'main'].map(tag => [tag, 'page'] as const),
])

/** What holds one of these and most of the text is no furniture. */
const TITLES: ReadonlySet<string> = new Set(['h1', 'main', 'article'])

/** The length of a text without the white space at its ends. */
function lengthBetween(html: string, begin: number, end: number): number {
  let first = begin
  let last = end
  while (first < last && html.charCodeAt(first) <= BLANK) first++
  while (first < last && html.charCodeAt(last - 1) <= BLANK) last--
  return last - first
}

const BLANK = 32
