import { getIndentation, indentService } from '@codemirror/language'

/**
 * What is typed before a line and broken off from it counts as a line of its own. Where no semicolon ends it, the
 * grammar knows that only once the break is there.
 */
export const indentBroken = indentService.of(({ state, simulatedBreak }, pos) => {
  const rest = state.sliceDoc(pos, state.doc.lineAt(pos).to)
  if (simulatedBreak !== pos || !/^\s*[^\s)\]}]/.test(rest)) return undefined
  const broken = state.update({ changes: { from: pos, insert: '\n' } }).state
  return getIndentation(broken, pos + 1)
})
