import type { StateBlock } from 'markdown-it'

/**
 * Models answer with whole Markdown files between fences, whose own code blocks would end the file. So a fence with
 * a word behind it opens a block of that file, as does one between a blank line and a text, and the next one closes it.
 */
export function markdownFile(state: StateBlock, start: number, end: number, silent: boolean): boolean {
  const [, ticks = '', info = ''] = FENCE.exec(lineOf(state, start) ?? '') ?? []
  if (!/^\s*(?:md|mdx|markdown)\b|\.mdx?\b/i.test(info)) return false
  if (silent) return true
  let line = start + 1
  let closed = false
  for (let inner = false; line < end; line++) {
    const text = lineOf(state, line)
    if (text === null) break
    const [, own = '', word = ''] = FENCE.exec(text) ?? []
    if (own.length < ticks.length) continue
    const opens: boolean =
      word.trim() !== '' || (!inner && !lineOf(state, line - 1) && Boolean(lineOf(state, line + 1)))
    closed = !opens && !inner
    if (closed) break
    inner = opens
  }
  state.line = closed ? line + 1 : line
  const token = state.push('fence', 'code', 0)
  token.info = info
  token.content = state.getLines(start + 1, line, state.sCount[start] ?? 0, true)
  token.map = [start, state.line]
  return true
}

const FENCE = /^(`{3,})([^`]*)$/

/** A line without its indent; null when it stands outside of the list or quote around the block. */
function lineOf({ src, bMarks, tShift, eMarks, sCount, blkIndent }: StateBlock, line: number): string | null {
  const from = (bMarks[line] ?? 0) + (tShift[line] ?? 0)
  const text = src.slice(from, eMarks[line])
  const indent = (sCount[line] ?? 0) - blkIndent
  if (indent < 0 && text !== '') return null
  return indent > 3 ? '' : text
}
