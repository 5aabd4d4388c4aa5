import { forceParsing, syntaxTree } from '@codemirror/language'
import { Prec } from '@codemirror/state'
import { type Command, EditorView, keymap } from '@codemirror/view'

/** On a busy computer the grammar falls behind. It gets this long to catch up. */
export const PATIENCE_MS = 200
/** In characters. The first reading of a long file takes seconds, for which nobody waits. */
const MOST_BEHIND = 50_000

const catchUp: Command = view => {
  const { to } = view.viewport
  if (to - syntaxTree(view.state).length < MOST_BEHIND) forceParsing(view, to, PATIENCE_MS)
  return false
}

/** Where a line begins, and what stands behind a quote, follows from the grammar. */
export const grammarInTime = Prec.highest([
  EditorView.inputHandler.of((view, _from, _to, typed) => /["'`]/.test(typed) && catchUp(view)),
  keymap.of([{ key: 'Enter', run: catchUp }]),
])
