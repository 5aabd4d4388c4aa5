import { decodeEntities } from './html/entities.ts'
import { codeOf, HtmlNode, type PageParts, TEXT } from './html/HtmlNode.ts'
import { BLOCK_TAGS } from './html/tags.ts'
import { InlineText } from './InlineText.ts'
import { LinkResolver } from './LinkResolver.ts'
import { MarkdownBlocks } from './MarkdownBlocks.ts'
import { MarkdownTable } from './MarkdownTable.ts'
import { PageText } from './PageText.ts'

/** Writes an element of a page as Markdown, with its links made absolute. Furniture of the page is left out. */
export function toMarkdown(node: HtmlNode, base: string): string {
  return PageText.of(node).isLeftOut(node.position) ? '' : contentToMarkdown(node, base)
}

/**
 * The same for an element that holds the content, even if it's named after the sidebar that it leaves room for. What
 * stands between it and the element `from` in front of it is written, too.
 */
export function contentToMarkdown(node: HtmlNode, base: string, from = node): string {
  let around = node
  while (around.position > from.position && around.parent) around = around.parent
  return new MarkdownWriter(node, base, from.position).write(around.position)
}

/** Goes through the parts of a page in their order, so that its texts keep theirs. */
class MarkdownWriter {
  readonly #page: PageParts
  /** Where in the page it begins and ends to write. */
  readonly #begin: number
  readonly #end: number
  readonly #pageText: PageText
  readonly #links: LinkResolver
  readonly #blocks = new MarkdownBlocks()
  readonly #text = new InlineText()
  /** More than 0 where blocks have to stand on one line, as in a heading. */
  #flat = 0
  /** More than 0 where a line break is a blank. */
  #unbroken = 0
  #table: MarkdownTable | undefined
  #isInCell = false

  constructor(node: HtmlNode, base: string, begin: number) {
    this.#begin = begin
    this.#end = node.end
    this.#page = node.page
    this.#pageText = PageText.of(node)
    this.#links = new LinkResolver(base)
  }

  write(part: number): string {
    this.#writeElement(part)
    this.#endBlock()
    return this.#blocks.text.replace(/\n{3,}/g, '\n\n')
  }

  /** Takes the texts that stand directly in an element, and gives its elements one by one. */
  #read(element: number, write: (part: number) => void): void {
    const { html, kinds, begins, ends } = this.#page
    const end = Math.min(ends[element] ?? 0, this.#end)
    let part = element + 1
    while (part < end) {
      if ((ends[part] ?? 0) <= this.#begin && kinds[part] !== TEXT) {
        part = ends[part] ?? end
      } else if (kinds[part] === TEXT) {
        if (part >= this.#begin) this.#text.add(decodeEntities(html.slice(begins[part], ends[part])))
        part++
      } else {
        if (!this.#pageText.isLeftOut(part)) write(part)
        else if (this.#table && CELLS.has(this.#tagOf(part))) this.#startCell()
        part = ends[part] ?? end
      }
    }
  }

  readonly #writeElement = (part: number): void => {
    const tag = this.#tagOf(part)
    if (this.#table && TABLE_PARTS.has(tag)) this.#writeTablePart(part, tag)
    else if (!BLOCK_TAGS.has(tag) && !TABLE_PARTS.has(tag)) this.#writeInline(part, tag)
    else if (this.#flat) this.#writeFlat(part, tag)
    else this.#writeBlock(part, tag)
  }

  #writeInline(part: number, tag: string): void {
    const text = this.#text
    switch (tag) {
      case 'br':
        if (this.#unbroken) text.addSpace()
        else text.addLineBreak()
        break
      case 'strong':
      case 'b':
        this.#writeMarked(part, '**', '**')
        break
      case 'em':
      case 'i':
        this.#writeMarked(part, '_', '_')
        break
      case 'code':
        text.addApart(`\`${codeOf(this.#node(part)).trim()}\``)
        break
      case 'a': {
        const address = this.#links.resolve(this.#node(part).attrs.get('href'))
        this.#unbroken++
        if (address) this.#writeMarked(part, '[', `](${address})`)
        else this.#writeMarked(part, '', '')
        this.#unbroken--
        break
      }
      case 'img': {
        const alt = this.#node(part).attrs.get('alt')?.trim()
        if (alt) text.addApart(`[image: ${alt}]`)
        break
      }
      default:
        this.#writeChildren(part)
    }
  }

  #writeMarked(part: number, opening: string, closing: string): void {
    this.#text.openMark(opening, closing)
    this.#writeChildren(part)
    this.#text.closeMark()
  }

  /** Writes a block where there is only one line for it. */
  #writeFlat(part: number, tag: string): void {
    this.#text.addSpace()
    if (tag === 'pre') this.#writeInline(part, 'code')
    else if (tag === 'li') this.#writeMarked(part, '- ', '')
    else this.#writeChildren(part)
    this.#text.addSpace()
  }

  #writeBlock(part: number, tag: string): void {
    this.#endBlock()
    switch (tag) {
      case 'h1':
      case 'h2':
      case 'h3':
      case 'h4':
      case 'h5':
      case 'h6': {
        this.#inLine(() => this.#writeChildren(part))
        const text = this.#text.take()
        if (text) this.#blocks.add(`${'#'.repeat(Number(tag[1]))} ${text}`)
        break
      }
      case 'blockquote':
        this.#blocks.quote(() => this.#writeBlocks(part))
        break
      case 'pre':
        this.#blocks.add(`\`\`\`\n${withoutLastBreaks(codeOf(this.#node(part)))}\n\`\`\``)
        break
      case 'hr':
        this.#blocks.add('---')
        break
      case 'ul':
      case 'ol':
        this.#blocks.list(() => this.#writeList(part, tag === 'ol'))
        break
      case 'table':
        this.#writeTable(part)
        break
      default:
        this.#writeBlocks(part)
    }
  }

  #writeList(list: number, isNumbered: boolean): void {
    let items = 0
    this.#unbroken++
    this.#read(list, part => {
      if (this.#tagOf(part) === 'li') {
        this.#endBlock()
        const marker = isNumbered ? `${items + 1}. ` : '- '
        if (this.#blocks.item(marker, () => this.#writeBlocks(part))) items++
      } else if (items) {
        this.#blocks.behindItem(() => {
          this.#writeElement(part)
          this.#endBlock()
        })
      } else {
        this.#writeElement(part)
      }
    })
    this.#endBlock()
    this.#unbroken--
  }

  /** Pages are often laid out with tables. What doesn't stand on a line is written as blocks, cell by cell. */
  #writeTable(part: number): void {
    if (!this.#isGrid(part)) {
      this.#writeBlocks(part)
      return
    }
    const table = new MarkdownTable()
    this.#table = table
    this.#inLine(() => {
      this.#writeChildren(part)
      this.#endCell()
    })
    this.#table = undefined
    this.#blocks.add(table.text)
  }

  /** Looks no further than to a table inside, so that every table is looked through once. */
  #isGrid(table: number): boolean {
    const { begins, ends, kinds } = this.#page
    const end = ends[table] ?? 0
    let length = 0
    for (let part = table + 1; part < end; part++) {
      const tag = this.#tagOf(part)
      if (kinds[part] === TEXT) length += (ends[part] ?? 0) - (begins[part] ?? 0)
      else if (TABLE_PARTS.has(tag)) length = 0
      if (length > MAX_CELL || NEED_LINES.has(tag)) return false
    }
    return true
  }

  /** Rows and cells end where the next one begins: many pages leave out the end tags. */
  #writeTablePart(part: number, tag: string): void {
    if (CELLS.has(tag)) this.#startCell()
    else this.#endCell()
    if (tag === 'tr') this.#table?.addRow()
    this.#writeChildren(part)
    if (tag === 'caption') this.#endCell()
  }

  #startCell(): void {
    this.#endCell()
    this.#isInCell = true
  }

  #endCell(): void {
    const text = this.#text.take()
    if (this.#isInCell) this.#table?.addCell(text)
    else this.#blocks.add(text)
    this.#isInCell = false
  }

  #writeBlocks(part: number): void {
    this.#writeChildren(part)
    this.#endBlock()
  }

  #writeChildren(part: number): void {
    this.#read(part, this.#writeElement)
  }

  #endBlock(): void {
    this.#blocks.add(this.#text.take())
  }

  #inLine(write: () => void): void {
    this.#flat++
    this.#unbroken++
    write()
    this.#flat--
    this.#unbroken--
  }

  #tagOf(part: number): string {
    const { kinds, kindList } = this.#page
    return kindList[kinds[part] ?? TEXT]?.tag ?? ''
  }

  #node(part: number): HtmlNode {
    return new HtmlNode(this.#page, part)
  }
}

const CELLS: ReadonlySet<string> = new Set(['td', 'th'])
const TABLE_PARTS: ReadonlySet<string> = new Set(['tr', 'td', 'th', 'caption'])

/** In a cell these would lose what they are. */
const NEED_LINES: ReadonlySet<string> = new Set('table pre blockquote h1 h2 h3 h4 h5 h6'.split(' '))

/** A cell with more text than this holds a part of the page, not of a table. */
const MAX_CELL = 1_500

/** An expression for this would read long runs of breaks in the middle again and again. */
function withoutLastBreaks(text: string): string {
  let end = text.length
  while (text[end - 1] === '\n' || text[end - 1] === '\r') end--
  return text.slice(0, end)
}
