import { indentService } from '@codemirror/language'
import { countColumn } from '@codemirror/state'

/** Whatever the grammar expects: a new line between two of the same block, list or chain of calls stands as they do. */
export const indentBetween = indentService.of(({ state, simulatedBreak }, pos) => {
  const line = state.doc.lineAt(pos)
  if (simulatedBreak !== pos || pos < line.to || line.number === state.doc.lines) return undefined
  const next = state.doc.line(line.number + 1).text
  const column = columnOf(next, state.tabSize)
  if (CHAINED.test(next)) return column
  const isBetween = line.text.trim() !== '' && columnOf(line.text, state.tabSize) === column
  return isBetween && !OPENS.test(line.text) && !CLOSES.test(next) ? column : undefined
})

function columnOf(text: string, tabSize: number): number {
  return countColumn(/^[ \t]*/.exec(text)?.[0] ?? '', tabSize)
}

const CHAINED = /^\s*(?:\??\.[a-z_]|->\w)/i
const OPENS = /(?:[{([:=]|=>)\s*$/
const CLOSES = /^\s*(?:[})\]]|<\/|$)/
