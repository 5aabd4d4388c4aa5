import { type AnsiSpan, type AnsiStyle, collapseCarriageReturns, parseAnsi } from './ansi.ts'

/** What a command has printed, in blocks of whole lines, so that new output leaves the earlier blocks as they are. */
export interface Output {
  readonly blocks: readonly OutputBlock[]
  readonly length: number
}

export interface OutputBlock {
  readonly id: number
  readonly text: string
  readonly lines: number
}

export const NO_OUTPUT: Output = { blocks: [], length: 0 }

const MAX_LENGTH = 400_000
const LINES_A_BLOCK = 100

/** Adds what came, and keeps the last 400,000 code units. */
export function appendOutput(output: Output, data: string): Output {
  if (!data) return output
  if (data.length > MAX_LENGTH) {
    // Nothing from before stays, and neither does the beginning of what came.
    const id = (output.blocks.at(-1)?.id ?? 0) + 1
    const empty: Output = { blocks: [{ id, text: '', lines: 0 }], length: 0 }
    return appendOutput(empty, data.slice(-MAX_LENGTH))
  }
  const blocks = [...output.blocks]
  let rest = data
  let last = blocks.pop() ?? { id: 0, text: '', lines: 0 }
  while (rest) {
    const end = endOfLines(rest, LINES_A_BLOCK - last.lines)
    last = { id: last.id, text: last.text + rest.slice(0, end.at), lines: last.lines + end.lines }
    rest = rest.slice(end.at)
    blocks.push(last)
    if (rest) last = { id: last.id + 1, text: '', lines: 0 }
  }
  return keepEnd(blocks, output.length + data.length)
}

export const textOf = ({ blocks }: Output): string => blocks.map(block => block.text).join('')

export interface DrawnBlock {
  readonly id: number
  readonly lines: number
  readonly spans: readonly AnsiSpan[]
}

/** A terminal's height holds far fewer lines. */
const END_BLOCKS = 3

/**
 * The blocks with their colours, or only those at the end. A block that is the same as before, in text and first
 * style, gives the same record.
 */
export function drawBlocks({ blocks }: Output, onlyEnd = false): readonly DrawnBlock[] {
  const first = onlyEnd ? Math.max(0, blocks.length - END_BLOCKS) : 0
  let style = styleAt(blocks, first)
  return blocks.slice(first).map(block => {
    const known = drawn.get(block)
    if (known && sameStyle(known.start, style)) {
      style = known.end
      return known.block
    }
    const start = style
    const { spans, end } = parseAnsi(collapseCarriageReturns(block.text), start)
    const made = { id: block.id, lines: block.lines, spans }
    drawn.set(block, { start, end, block: made })
    style = end
    return made
  })
}

/** The style in which a block begins: what was set since the last reset before it. */
function styleAt(blocks: readonly OutputBlock[], at: number): AnsiStyle {
  let text = ''
  for (const block of blocks.slice(0, at).reverse()) {
    const reset = block.text.lastIndexOf('\x1b[0m')
    if (block.text.includes('\x1b')) text = block.text.slice(Math.max(0, reset)) + text
    if (reset >= 0) break
  }
  return parseAnsi(text).end
}

const drawn = new WeakMap<OutputBlock, { start: AnsiStyle; end: AnsiStyle; block: DrawnBlock }>()

const sameStyle = (a: AnsiStyle, b: AnsiStyle) => a.fg === b.fg && a.bold === b.bold && a.dim === b.dim

/** Where a number of lines ends in a text, or the text itself. */
function endOfLines(text: string, wanted: number): { readonly at: number; readonly lines: number } {
  let at = 0
  let lines = 0
  while (lines < wanted) {
    const feed = text.indexOf('\n', at)
    if (feed < 0) return { at: text.length, lines }
    at = feed + 1
    lines += 1
  }
  return { at, lines }
}

function keepEnd(blocks: OutputBlock[], length: number): Output {
  let excess = length - MAX_LENGTH
  if (excess <= 0) return { blocks, length }
  let first = 0
  for (let block = blocks[first]; block && block.text.length <= excess; block = blocks[first]) {
    excess -= block.text.length
    first += 1
  }
  const [cut, ...whole] = blocks.slice(first)
  if (!cut || excess === 0) return { blocks: blocks.slice(first), length: MAX_LENGTH }
  const text = cut.text.slice(excess)
  return { blocks: [{ ...cut, text, lines: text.split('\n').length - 1 }, ...whole], length: MAX_LENGTH }
}
