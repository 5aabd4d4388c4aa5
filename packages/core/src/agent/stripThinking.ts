const START = '<think>'
const END = '</think>'

/** The first thought may have "begun" before the text, the last may be "unfinished". */
type Open = 'begun' | 'unfinished'

/** What a model says apart from the spans in which it thinks aloud. A span that isn't whole stays, unless it is told of. */
export function stripThinking(text: string, open?: Open): string {
  return withoutThoughts(text, open).trim()
}

/** The same for a text in which every blank counts: only the thoughts go, and the blank lines behind them. */
export function withoutThoughts(text: string, open?: Open): string {
  const said = withoutSpans(text)
  const from = open === 'begun' && said.includes(END) ? said.indexOf(END) + END.length : 0
  const to = open === 'unfinished' && said.includes(START) ? said.indexOf(START) : said.length
  return from > 0 ? withoutBlankLines(said.slice(from, to)) : said.slice(from, to)
}

/** Behind the last end there is no span, and searching for one again and again would take long. */
function withoutSpans(text: string): string {
  const end = text.lastIndexOf(END) + END.length
  if (end < END.length) return text
  const said = text.slice(0, end).replace(/<think>[\s\S]*?<\/think>(?:[^\S\n]*\n)*/g, '')
  const rest = text.slice(end)
  return said + (said.endsWith(END) ? rest : withoutBlankLines(rest))
}

/** A text without the blank lines that it begins with. */
export function withoutBlankLines(text: string): string {
  return text.replace(/^(?:[^\S\n]*\n)+/, '')
}
