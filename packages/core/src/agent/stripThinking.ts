const START = '<think>'
const END = '</think>'

/**
 * What a model says apart from the spans in which it thinks aloud. A span that isn't whole stays, unless the caller
 * knows of such: the first may have "begun" before the text, the last may be "unfinished".
 */
export function stripThinking(text: string, open?: 'begun' | 'unfinished'): string {
  const end = text.lastIndexOf(END) + END.length
  // Behind the last end there is no span, and searching for one again and again would take long.
  const said =
    end < END.length ? text : text.slice(0, end).replace(/<think>[\s\S]*?<\/think>/g, '') + text.slice(end)
  const from = open === 'begun' && said.includes(END) ? said.indexOf(END) + END.length : 0
  const to = open === 'unfinished' && said.includes(START) ? said.indexOf(START) : said.length
  return said.slice(from, to).trim()
}
