/** One block of a Markdown text. Texts still hold their inline markers. */
export type Block =
  | { readonly kind: 'code'; readonly info: string; readonly code: string; readonly closed: boolean }
  | { readonly kind: 'heading'; readonly level: 3 | 4; readonly text: string }
  | {
      readonly kind: 'table'
      readonly header: Cells
      readonly rows: readonly Cells[]
      /** By column: figures stand at its far side. */
      readonly atEnd: readonly boolean[]
    }
  | ListBlock
  | { readonly kind: 'quote'; readonly text: string }
  | { readonly kind: 'paragraph'; readonly text: string }

type Cells = readonly string[]

export interface ListBlock {
  readonly kind: 'list'
  readonly ordered: boolean
  readonly items: readonly ListItem[]
}

export interface ListItem {
  readonly text: string
  /** Whether a "[x]" or "[ ]" before the text is ticked; undefined without one. */
  readonly done?: boolean
  readonly lists: readonly ListBlock[]
}

/** Splits a text into blocks, line by line. The first rule that fits a line reads its whole block. */
export function parseBlocks(source: string): readonly Block[] {
  const lines = new Lines(source)
  const blocks: Block[] = []
  while (!lines.done) {
    if (isBlank(lines.current)) lines.take()
    else {
      blocks.push(
        readCode(lines) ??
          readHeading(lines) ??
          readTable(lines) ??
          readList(lines) ??
          readQuote(lines) ??
          readParagraph(lines),
      )
    }
  }
  return blocks
}

// Each can match a line in one way only: tried in many, one long line would hold up the page for minutes.
const FENCE = /^\s*(`{3,})(.*)/s
const HEADING = /^(#{1,4})\s+(.*)/s
const SEPARATOR = /^\s*(?:\|\s*)?:?--/
const ITEM = /^(\s*)(?:[-*+]|(\d+)[.)])\s+(?:\[([ xX])\]\s+)?(.*)/s
const QUOTE = /^\s*> ?(.*)/s
const NEW_BLOCK = /^\s*(?:```|#{1,4}\s|[-*+]\s|\d+[.)]\s|>)/

class Lines {
  readonly #lines: readonly string[]
  #at = 0

  constructor(source: string) {
    this.#lines = source.split('\n')
  }

  get done(): boolean {
    return this.#at >= this.#lines.length
  }

  get current(): string {
    return this.#lines[this.#at] ?? ''
  }

  get next(): string {
    return this.#lines[this.#at + 1] ?? ''
  }

  take(): string {
    const line = this.current
    this.#at += 1
    return line
  }

  /** The first line from here on that isn't blank. */
  get nextText(): string {
    return this.#lines.slice(this.#at, this.#at + 3).find(line => !isBlank(line)) ?? ''
  }

  takeWhile(fits: (line: string) => boolean): readonly string[] {
    const start = this.#at
    while (!this.done && fits(this.current)) this.#at += 1
    return this.#lines.slice(start, this.#at)
  }
}

function readCode(lines: Lines): Block | null {
  const fence = FENCE.exec(lines.current)
  if (!fence) return null
  lines.take()
  const [, ticks = '', rest = ''] = fence
  const info = rest.trim()
  // Models answer with whole Markdown files: a fence with a word inside one opens a block of that file.
  const nests = /^(?:md|mdx|markdown)\b/i.test(info)
  let inner = false
  const code = lines.takeWhile(line => {
    const [, own = '', word = ''] = FENCE.exec(line) ?? []
    if (own.length < ticks.length) return true
    if (!nests) return false
    const opens = word.trim() !== ''
    if (!opens && !inner) return false
    inner = opens
    return true
  })
  const closed = !lines.done
  lines.take()
  return { kind: 'code', info, code: code.join('\n'), closed }
}

function readHeading(lines: Lines): Block | null {
  const heading = HEADING.exec(lines.current)
  if (!heading) return null
  lines.take()
  const [, marks = '', text = ''] = heading
  return { kind: 'heading', level: marks.length <= 2 ? 3 : 4, text }
}

function readTable(lines: Lines): Block | null {
  if (!isTableRow(lines.current) || !SEPARATOR.test(lines.next)) return null
  const header = cellsOf(lines.take())
  const atEnd = lines
    .take()
    .split('|')
    .filter(cell => cell.includes('-'))
    .map(cell => /^[^:]*:\s*$/.test(cell))
  return { kind: 'table', header, rows: lines.takeWhile(isTableRow).map(cellsOf), atEnd }
}

/** Deeper ones stand at this depth: nobody could read them otherwise. */
const MAX_DEPTH = 6

/** A list with the lists inside its items, which stand at least two places further in. */
function readList(lines: Lines, indent = 0, depth = 1): ListBlock | null {
  const first = itemIn(lines.current)
  if (!first || first.indent < indent) return null
  const ordered = first.number !== undefined
  const items: ListItem[] = []
  for (let item: Item | null = first; item; item = nextItem(lines, item, indent)) {
    lines.take()
    const more = lines.takeWhile(continuesItem)
    const text = [item.text, ...more.map(line => line.trim())].join(' ')
    const lists: ListBlock[] = []
    for (let list = inner(item); list; list = inner(item)) lists.push(list)
    items.push({ text, ...(item.done !== undefined && { done: item.done }), lists })
  }
  return { kind: 'list', ordered, items }

  function inner(item: Item): ListBlock | null {
    if (depth === MAX_DEPTH) return null
    if ((itemIn(lines.nextText)?.indent ?? 0) >= item.indent + 2) skipBlanks(lines)
    return readList(lines, item.indent + 2, depth + 1)
  }
}

interface Item {
  readonly indent: number
  /** Only of a numbered list. */
  readonly number?: number
  readonly done?: boolean
  readonly text: string
}

function itemIn(line: string): Item | null {
  const [found, space = '', number, tick, text = ''] = ITEM.exec(line) ?? []
  if (found === undefined) return null
  return {
    indent: space.replaceAll('\t', '    ').length,
    ...(number !== undefined && { number: Number(number) }),
    ...(tick !== undefined && { done: tick !== ' ' }),
    text,
  }
}

/** A blank line ends a list, unless the next number follows it. */
function nextItem(lines: Lines, before: Item, indent: number): Item | null {
  const next = itemIn(lines.nextText)
  if (!next || next.indent < indent || (next.number === undefined) !== (before.number === undefined))
    return null
  if (!isBlank(lines.current)) return next
  if (next.number === undefined || next.number !== (before.number ?? 0) + 1) return null
  skipBlanks(lines)
  return next
}

function skipBlanks(lines: Lines): void {
  lines.takeWhile(isBlank)
}

function readQuote(lines: Lines): Block | null {
  const quoted = lines.takeWhile(line => QUOTE.test(line))
  if (quoted.length === 0) return null
  return { kind: 'quote', text: quoted.map(line => QUOTE.exec(line)?.[1]).join(' ') }
}

/** Takes at least one line: one that looks like another block but isn't stands alone. */
function readParagraph(lines: Lines): Block {
  const first = lines.take()
  const more = NEW_BLOCK.test(first) ? [] : lines.takeWhile(line => !isBlank(line) && !NEW_BLOCK.test(line))
  return { kind: 'paragraph', text: [first, ...more].join(' ') }
}

const isBlank = (line: string) => line.trim() === ''

const isTableRow = (line: string) => /^\|.*\|$/s.test(line.trim())

const cellsOf = (line: string): Cells =>
  line
    .trim()
    .slice(1, -1)
    .split('|')
    .map(cell => cell.trim())

const continuesItem = (line: string) => /^\s{2,}\S/.test(line) && !ITEM.test(line) && !FENCE.test(line)
