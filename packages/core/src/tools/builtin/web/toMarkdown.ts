import { decodeEntities } from './html/entities.ts'
import { type HtmlNode, textOf } from './html/HtmlNode.ts'
import { TextBuilder } from './html/TextBuilder.ts'
import { BLOCK_TAGS, RAW } from './html/tags.ts'
import { inPieces, onOneLine } from './html/whiteSpace.ts'
import { InlineText } from './InlineText.ts'
import { LinkResolver } from './LinkResolver.ts'
import { isBoilerplate } from './mainContent.ts'

/** A table may have one wide row and many short ones. Past this many, short rows aren't filled up; they mean the same. */
const MAX_EMPTY_CELLS = 1_000_000

/** Writes an element of a page as Markdown, with its links made absolute. Furniture of the page is left out. */
export function toMarkdown(node: HtmlNode, base: string): string {
  return writesNothing(node) ? '' : contentToMarkdown(node, base)
}

/** The same for an element that holds the content, even if it's named after the sidebar that it leaves room for. */
export function contentToMarkdown(node: HtmlNode, base: string): string {
  return new MarkdownWriter(base).write(node)
}

class MarkdownWriter {
  readonly #blocks = new TextBuilder('\n\n')
  readonly #links: LinkResolver
  #emptyCells = MAX_EMPTY_CELLS

  constructor(base: string) {
    this.#links = new LinkResolver(base)
  }

  write(node: HtmlNode): string {
    this.#addBlock(this.#blockOf(node))
    return this.#blocks.text.replace(/\n{3,}/g, '\n\n')
  }

  #add(node: HtmlNode): void {
    if (!writesNothing(node)) this.#addBlock(this.#blockOf(node))
  }

  #addBlock(text: string): void {
    if (text) this.#blocks.add(text)
  }

  #blockOf(node: HtmlNode): string {
    const { tag } = node
    switch (tag) {
      case 'h1':
      case 'h2':
      case 'h3':
      case 'h4':
      case 'h5':
      case 'h6':
        return marked(`${'#'.repeat(Number(tag[1]))} `, this.#inlineText(node))
      case 'blockquote':
        return marked('> ', this.#inlineText(node))
      case 'pre':
        return `\`\`\`\n${withoutLastBreaks(textOf(node))}\n\`\`\``
      case 'hr':
        return '---'
      case 'ul':
      case 'ol':
        return this.#listOf(node, tag === 'ol')
      case 'table':
        return this.#tableOf(node)
      default:
        return this.#lastRunOf(node)
    }
  }

  /** Each run of text between the blocks in an element is a block too. All but the last are added. */
  #lastRunOf(node: HtmlNode): string {
    let run = new InlineText()
    for (const child of node.eachChild()) {
      if (typeof child === 'string' || !BLOCK_TAGS.has(child.tag)) {
        this.#addInline(child, run)
      } else {
        this.#addBlock(tidied(run.text))
        this.#add(child)
        run = new InlineText()
      }
    }
    return tidied(run.text)
  }

  #listOf(list: HtmlNode, isNumbered: boolean): string {
    const items = new TextBuilder('\n')
    let number = 1
    for (const child of list.eachChild()) {
      if (typeof child === 'string' || child.tag !== 'li' || writesNothing(child)) continue
      const text = onOneLine(this.#inlineText(child))
      if (text) items.add(`${isNumbered ? `${number++}.` : '-'} ${text}`)
    }
    return items.text
  }

  #tableOf(table: HtmlNode): string {
    const rows: string[][] = []
    table.walk(element => {
      if (writesNothing(element)) return false
      if (element.tag !== 'tr') return true
      const cells = this.#cellsOf(element)
      if (cells.length) rows.push(cells)
      return false
    })
    const width = rows.reduce((most, cells) => Math.max(most, cells.length), 0)
    const [head, ...body] = rows.map(cells => {
      const missing = width - cells.length
      this.#emptyCells -= missing
      return `| ${cells.join(' | ')}${this.#emptyCells < 0 ? '' : ' | '.repeat(missing)} |`
    })
    return head ? [head, `|${' --- |'.repeat(width)}`, ...body].join('\n') : ''
  }

  #cellsOf(row: HtmlNode): string[] {
    const cells: string[] = []
    for (const child of row.eachChild()) {
      if (typeof child === 'string' || (child.tag !== 'td' && child.tag !== 'th')) continue
      const text = writesNothing(child) ? '' : this.#inlineText(child)
      cells.push(onOneLine(text).replaceAll('|', '\\|'))
    }
    return cells
  }

  #inlineText(node: HtmlNode): string {
    const text = new InlineText()
    this.#addChildren(node, text)
    return text.text
  }

  #addChildren(node: HtmlNode, text: InlineText): void {
    for (const child of node.eachChild()) this.#addInline(child, text)
  }

  /** A block that stands inside a line is added at once, and so comes before the line. */
  #addInline(child: HtmlNode | string, text: InlineText): void {
    if (typeof child === 'string') text.add(decodeEntities(child))
    else if (BLOCK_TAGS.has(child.tag)) this.#add(child)
    else if (!writesNothing(child)) this.#addElement(child, text)
  }

  #addElement(node: HtmlNode, text: InlineText): void {
    const addChildren = () => this.#addChildren(node, text)
    switch (node.tag) {
      case 'br':
        text.addLineBreak()
        break
      case 'strong':
      case 'b':
        text.mark('**', '**', addChildren)
        break
      case 'em':
      case 'i':
        text.mark('_', '_', addChildren)
        break
      case 'code':
        text.addApart(`\`${textOf(node).trim()}\``)
        break
      case 'a':
        text.link(this.#links.resolve(node.attrs.get('href')), addChildren)
        break
      case 'img': {
        const alt = node.attrs.get('alt')?.trim()
        if (alt) text.addApart(`[image: ${alt}]`)
        break
      }
      default:
        addChildren()
    }
  }
}

function writesNothing(node: HtmlNode): boolean {
  return RAW.has(node.tag) || isBoilerplate(node)
}

function marked(mark: string, text: string): string {
  const tidy = tidied(text)
  return tidy && mark + tidy
}

/** Most texts need no tidying, and one search tells. */
const UNTIDY = /\t| [ \n.,;:!?)]|\n /

function tidied(text: string): string {
  if (!UNTIDY.test(text)) return text.trim()
  const tidy = inPieces(text, piece =>
    piece
      .split(/ [ \t]+|\t[ \t]*/)
      .join(' ')
      .split(/ \n ?|\n /)
      .join('\n')
      .replace(/ ([.,;:!?)])/g, '$1'),
  )
  return tidy.trim()
}

/** An expression for this would read long runs of breaks in the middle again and again. */
function withoutLastBreaks(text: string): string {
  let end = text.length
  while (text[end - 1] === '\n' || text[end - 1] === '\r') end--
  return text.slice(0, end)
}
