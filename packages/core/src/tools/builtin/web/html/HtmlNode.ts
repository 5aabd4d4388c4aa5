import { decodeEntities } from './entities.ts'
import { ATTRIBUTE } from './readTag.ts'
import { TextBuilder } from './TextBuilder.ts'
import { BLOCK_TAGS, RAW } from './tags.ts'
import { onOneLine } from './whiteSpace.ts'

/**
 * The elements and texts of a page in the order in which they begin, each element followed by what it holds. A page
 * may have millions of them, too many to make objects of, so every list has one entry for each.
 */
export interface PageParts {
  readonly html: string
  /** Of what kind a part is, as the place of the kind in the list of kinds. */
  readonly kinds: Uint32Array
  readonly kindList: readonly { readonly tag: string }[]
  readonly parents: Uint32Array
  /** Where in the page a text begins, or the attributes of an element; 0 for an element without any. */
  readonly begins: Uint32Array
  /** Where in the page a text ends; of an element, the part that follows everything in it. */
  readonly ends: Uint32Array
}

/** The kind of the texts. */
export const TEXT = 0

const NO_ATTRS: ReadonlyMap<string, string> = new Map()

/** An element of a page, made when somebody looks at it. The page itself is the element "#root". */
export class HtmlNode {
  /** Its place in the order of the page. Two nodes with the same place are the same element. */
  readonly position: number
  /** The page that it's an element of, for readers that go through all of it. */
  readonly page: PageParts
  #attrs: ReadonlyMap<string, string> | undefined

  constructor(parts: PageParts, position: number) {
    this.page = parts
    this.position = position
  }

  /** In small letters. */
  get tag(): string {
    const { kinds, kindList } = this.page
    return kindList[kinds[this.position] ?? TEXT]?.tag ?? ''
  }

  /** The place of what follows everything in it. */
  get end(): number {
    return this.page.ends[this.position] ?? 0
  }

  /** By names in small letters. One without a value has the empty text; of two with one name the later counts. */
  get attrs(): ReadonlyMap<string, string> {
    const { html, begins } = this.page
    this.#attrs ??= readAttributes(html, begins[this.position] ?? 0)
    return this.#attrs
  }

  get parent(): HtmlNode | undefined {
    return this.position ? new HtmlNode(this.page, this.page.parents[this.position] ?? 0) : undefined
  }

  /** Elements, and texts as they are written, with their entities. */
  get children(): readonly (HtmlNode | string)[] {
    return [...this.eachChild()]
  }

  /** The children one by one, for readers of whole pages: an element may have millions. */
  *eachChild(): Generator<HtmlNode | string> {
    const { html, kinds, begins, ends } = this.page
    const end = ends[this.position] ?? 0
    let part = this.position + 1
    while (part < end) {
      const isText = kinds[part] === TEXT
      yield isText ? html.slice(begins[part], ends[part]) : new HtmlNode(this.page, part)
      part = isText ? part + 1 : (ends[part] ?? end)
    }
  }

  /** Visits the elements below this one in the page's order. A visit that gives false leaves out what is in its element. */
  walk(visit: (element: HtmlNode) => boolean | undefined): void {
    const { kinds, ends } = this.page
    const end = ends[this.position] ?? 0
    let part = this.position + 1
    while (part < end) {
      const isLeft = kinds[part] !== TEXT && visit(new HtmlNode(this.page, part)) === false
      part = isLeft ? (ends[part] ?? end) : part + 1
    }
  }

  /** The first element below this one that passes the test. */
  find(test: (element: HtmlNode) => boolean): HtmlNode | undefined {
    const { kinds, ends } = this.page
    const end = ends[this.position] ?? 0
    for (let part = this.position + 1; part < end; part++) {
      if (kinds[part] === TEXT) continue
      const element = new HtmlNode(this.page, part)
      if (test(element)) return element
    }
    return undefined
  }
}

/**
 * The text of an element and of all elements in it. Scripts, styles and the like have none. Many pages write the lines
 * of a program as elements, without line breaks between them.
 */
export function textOf({ page, position }: HtmlNode, left: ReadonlySet<string> = RAW): string {
  const { html, kinds, kindList, begins, ends } = page
  const text = new TextBuilder()
  const end = ends[position] ?? 0
  let isInLine = false
  let part = RAW.has(kindList[kinds[position] ?? TEXT]?.tag ?? '') ? end : position + 1
  while (part < end) {
    const kind = kinds[part] ?? TEXT
    const tag = kindList[kind]?.tag ?? ''
    if (kind === TEXT) {
      const piece = decodeEntities(html.slice(begins[part], ends[part]))
      text.add(piece)
      isInLine = !piece.endsWith('\n')
    } else if (tag === 'br' || (isInLine && BLOCK_TAGS.has(tag))) {
      text.add('\n')
      isInLine = false
    }
    part = left.has(tag) ? (ends[part] ?? end) : part + 1
  }
  return text.text
}

/** The text of a program, without the buttons that copy or run it. */
export function codeOf(node: HtmlNode): string {
  return textOf(node, NO_CODE)
}

const NO_CODE: ReadonlySet<string> = new Set([...RAW, 'button'])

/** The text of an element on one line. */
export function lineOf(node: HtmlNode): string {
  return onOneLine(textOf(node))
}

export function hasClass(node: HtmlNode, name: string): boolean {
  return (node.attrs.get('class') ?? '').split(/\s+/).includes(name)
}

function readAttributes(html: string, begin: number): ReadonlyMap<string, string> {
  if (!begin) return NO_ATTRS
  const attrs = new Map<string, string>()
  ATTRIBUTE.lastIndex = begin
  for (let found = ATTRIBUTE.exec(html); found; found = ATTRIBUTE.exec(html)) {
    const [, name = '', quoted, singleQuoted, bare] = found
    attrs.set(name.toLowerCase(), decodeEntities(quoted ?? singleQuoted ?? bare ?? ''))
  }
  return attrs
}
