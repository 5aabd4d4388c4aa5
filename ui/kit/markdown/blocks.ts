/** One block of a Markdown text. Texts still hold their inline markers. */
export type Block =
  | { readonly kind: 'code'; readonly info: string; readonly code: string; readonly closed: boolean }
  | { readonly kind: 'heading'; readonly level: 3 | 4; readonly text: string }
  | { readonly kind: 'table'; readonly header: Cells; readonly rows: readonly Cells[] }
  | { readonly kind: 'list'; readonly ordered: boolean; readonly items: readonly string[] }
  | { readonly kind: 'quote'; readonly text: string }
  | { readonly kind: 'paragraph'; readonly text: string }

type Cells = readonly string[]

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

const FENCE = /^\s*(`{3,})(.*)$/
const HEADING = /^(#{1,4})\s+(.*)$/
const SEPARATOR = /^\s*\|?\s*:?--/
const BULLET = /^\s*[-*+]\s+(.*)$/
const NUMBER = /^\s*\d+[.)]\s+(.*)$/
const QUOTE = /^\s*> ?(.*)$/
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
  lines.take()
  return { kind: 'table', header, rows: lines.takeWhile(isTableRow).map(cellsOf) }
}

function readList(lines: Lines): Block | null {
  const marker = [BULLET, NUMBER].find(kind => kind.test(lines.current))
  if (!marker) return null
  const items: string[] = []
  for (let item = marker.exec(lines.current); item; item = marker.exec(lines.current)) {
    lines.take()
    const more = lines.takeWhile(continuesItem)
    items.push([item[1], ...more.map(line => line.trim())].join(' '))
  }
  return { kind: 'list', ordered: marker === NUMBER, items }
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

const isTableRow = (line: string) => /^\s*\|.*\|\s*$/.test(line)

const cellsOf = (line: string): Cells =>
  line
    .trim()
    .slice(1, -1)
    .split('|')
    .map(cell => cell.trim())

const continuesItem = (line: string) =>
  /^\s{2,}\S/.test(line) && !BULLET.test(line) && !NUMBER.test(line) && !FENCE.test(line)
