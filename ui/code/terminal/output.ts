import { type AnsiSpan, type AnsiStyle, collapseCarriageReturns, PLAIN, parseAnsi } from './ansi.ts'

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

/** The blocks with their colours. A block that is the same as before, in text and first style, gives the same record. */
export function drawBlocks({ blocks }: Output): readonly DrawnBlock[] {
  let style = PLAIN
  return blocks.map(block => {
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
