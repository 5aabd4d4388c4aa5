import { deleteCharBackward } from '@codemirror/commands'
import { ensureSyntaxTree, syntaxTree } from '@codemirror/language'
import { type EditorState, Prec } from '@codemirror/state'
import { EditorView, keymap } from '@codemirror/view'
import { PATIENCE_MS } from './grammarInTime.ts'

/**
 * The end of a text in triple quotes stands behind the cursor as soon as the text begins. A quote typed there belongs to
 * the text, and the third in a row ends it.
 */
export const tripleQuotes = Prec.high([
  EditorView.inputHandler.of((view, from, to, typed) => {
    const count = quotesTyped(view.state)
    if (
      count === null ||
      view.compositionStarted ||
      from !== to ||
      typed !== view.state.sliceDoc(from, from + 1)
    )
      return false
    const change =
      count < 2
        ? { changes: { from, insert: typed }, selection: { anchor: from + 1 } }
        : { changes: { from: from - 2, to: from }, selection: { anchor: from + 1 } }
    view.dispatch({ ...change, userEvent: 'input.type', scrollIntoView: true })
    return true
  }),
  // Without the one behind the cursor, which is no pair of it.
  keymap.of([
    { key: 'Backspace', run: view => Boolean(quotesTyped(view.state)) && deleteCharBackward(view) },
  ]),
])

/** How many quotes the text ends with so far; null where the cursor isn't right before the end of such a text. */
function quotesTyped(state: EditorState): number | null {
  const { main, ranges } = state.selection
  const end = state.sliceDoc(main.head, main.head + 3)
  if (!main.empty || ranges.length > 1 || !/^("""|''')$/.test(end)) return null
  const tree = ensureSyntaxTree(state, main.head, PATIENCE_MS) ?? syntaxTree(state)
  const { name, from } = tree.resolveInner(main.head, 1)
  if (!name.endsWith('String') || from === main.head) return null
  const text = state.sliceDoc(from, main.head)
  const before = (end.startsWith('"') ? /"*$/ : /'*$/).exec(text)?.[0].length ?? 0
  // Those that begin the text stand there, too, while it is empty.
  return before % 3
}
