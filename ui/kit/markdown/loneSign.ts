import type { StateBlock } from 'markdown-it'

/**
 * A line that holds nothing but the sign of a list, a quote or a heading is what was to be said: "391." is the answer to a
 * sum, and would be drawn as an empty list.
 */
export function loneSign(state: StateBlock, start: number, end: number): boolean {
  const text = lineOf(state, start)
  if (!SIGN.test(text) || indentOf(state, start) > 3) return false
  if (!text.startsWith('#') && start + 1 < end && goesOn(state, start + 1, text)) return false
  state.line = start + 1
  state.push('paragraph_open', 'p', 1).map = [start, state.line]
  const inline = state.push('inline', '', 0)
  inline.content = text
  inline.map = [start, state.line]
  inline.children = []
  state.push('paragraph_close', 'p', -1)
  return true
}

const SIGN = /^(?:\d{1,9}[.)]|[-+*>]|#{1,6}(?: +#+)?)$/

/** Whether a list or quote that began with that sign has something in its next line. */
function goesOn(state: StateBlock, line: number, sign: string): boolean {
  if (state.isEmpty(line)) return false
  const isInItem = sign !== '>' && indentOf(state, line) > sign.length
  return isInItem || kindOf(lineOf(state, line)) === kindOf(sign)
}

/** "1." and "2." stand in one list. */
function kindOf(text: string): string | undefined {
  return /^\d*([-+*>.)])(?: |$)/.exec(text)?.[1]
}

function lineOf({ src, bMarks, tShift, eMarks }: StateBlock, line: number): string {
  return src.slice((bMarks[line] ?? 0) + (tShift[line] ?? 0), eMarks[line]).trimEnd()
}

function indentOf({ sCount, blkIndent }: StateBlock, line: number): number {
  return (sCount[line] ?? 0) - blkIndent
}
