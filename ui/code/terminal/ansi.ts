/** How a piece of a command's output looks: a colour from 30 to 37 or 90 to 97, and how heavy it is. */
export interface AnsiStyle {
  readonly fg: number | null
  readonly bold: boolean
  readonly dim: boolean
}

export interface AnsiSpan {
  readonly text: string
  readonly style: AnsiStyle
}

const PLAIN: AnsiStyle = { fg: null, bold: false, dim: false }

/**
 * Colour sequences, other control sequences, and commands for the system, which end in BEL or ESC backslash. One without
 * an end is looked at only up to the next.
 */
const SEQUENCE =
  /\x1b\[([\d;]*)m|\x1b\[[\d;?]*[A-Za-z]|\x1b\][^\x07\x1b]*(?:\x1b(?![\\\]])[^\x07\x1b]*)*(?:\x07|\x1b\\)/g

/** The pieces of a text by their style, and the style in which the next text begins. */
export function parseAnsi(
  text: string,
  start: AnsiStyle = PLAIN,
): { readonly spans: readonly AnsiSpan[]; readonly end: AnsiStyle } {
  const spans: AnsiSpan[] = []
  let style = start
  let from = 0
  for (const match of text.matchAll(SEQUENCE)) {
    if (match.index > from) spans.push({ text: text.slice(from, match.index), style })
    from = match.index + match[0].length
    if (match[1] !== undefined) style = restyle(style, match[1].split(';').map(Number))
  }
  if (from < text.length) spans.push({ text: text.slice(from), style })
  return { spans, end: style }
}

/** What a terminal would still show of lines that were written over themselves. */
export function collapseCarriageReturns(text: string): string {
  if (!text.includes('\r')) return text
  return text
    .split('\n')
    .map(line => (line.includes('\r') ? (line.split('\r').findLast(piece => piece !== '') ?? '') : line))
    .join('\n')
}

/** For readers that know no colours. */
export const withoutSequences = (text: string): string => text.replace(SEQUENCE, '')

function restyle(style: AnsiStyle, codes: readonly number[]): AnsiStyle {
  let { fg, bold, dim } = style
  for (let at = 0; at < codes.length; at++) {
    const code = codes[at] ?? 0
    if (code === 0) ({ fg, bold, dim } = PLAIN)
    else if (code === 1) bold = true
    else if (code === 2) dim = true
    else if (code === 22) bold = dim = false
    else if ((code >= 30 && code <= 37) || (code >= 90 && code <= 97)) fg = code
    else if (code === 39) fg = null
    // Colours beyond the sixteen bring their own numbers, which mean nothing else.
    else if (code === 38 || code === 48) at += codes[at + 1] === 5 ? 2 : 4
  }
  return { fg, bold, dim }
}
