import { forceParsing } from '@codemirror/language'
import { Prec } from '@codemirror/state'
import { type Command, EditorView, keymap } from '@codemirror/view'

/** On a busy computer the grammar falls behind. It gets this long to catch up. */
export const PATIENCE_MS = 200

const catchUp: Command = view => {
  forceParsing(view, view.viewport.to, PATIENCE_MS)
  return false
}

/** Where a line begins, and what stands behind a quote, follows from the grammar. */
export const grammarInTime = Prec.highest([
  EditorView.inputHandler.of((view, _from, _to, typed) => /["'`]/.test(typed) && catchUp(view)),
  keymap.of([{ key: 'Enter', run: catchUp }]),
])
