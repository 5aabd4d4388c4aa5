import { indentService } from '@codemirror/language'

/** In SQL, a statement that isn't ended yet goes on under its last line. The grammar knows nothing of what is missing. */
export const indentStatement = indentService.of(({ state, simulatedBreak }, pos) => {
  if (simulatedBreak !== pos) return undefined
  const before = state.sliceDoc(state.doc.lineAt(pos).from, pos)
  return /(?:;|\*\/)\s*$/.test(before) ? undefined : null
})
