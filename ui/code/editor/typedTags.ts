import { ensureSyntaxTree } from '@codemirror/language'
import { type EditorState, Prec } from '@codemirror/state'
import { EditorView } from '@codemirror/view'
import type { SyntaxNode } from '@lezer/common'
import { PATIENCE_MS } from './grammarInTime.ts'

/**
 * Who types a closing tag in full gets just that: nothing is added to it, and it takes the place of the one that stands
 * behind the cursor since its tag was opened.
 */
export const typedTags = Prec.high(
  EditorView.inputHandler.of((view, from, to, typed, insert) => {
    const { state } = view
    if (from !== to || state.selection.ranges.length > 1 || !/^[/>]$/.test(typed)) return false
    const before = state.sliceDoc(state.doc.lineAt(from).from, from) + typed
    const [tag] = /<\/(?:[\w:.-]*>)?$/.exec(before) ?? []
    if (tag === undefined) return false
    const start = from + 1 - tag.length
    if (tag === '</' || !isClosed(state, start, from, tag)) view.dispatch(insert())
    else
      view.dispatch({
        changes: { from: start, to: from },
        selection: { anchor: from + 1 },
        userEvent: 'input.type',
        scrollIntoView: true,
      })
    return true
  }),
)

/** Whether this closing tag stands behind the cursor, and without the one just typed none of its name is missing. */
function isClosed(state: EditorState, from: number, to: number, tag: string): boolean {
  if (state.sliceDoc(to, to + tag.length) !== tag) return false
  const before = state.update({ changes: { from, to } }).state
  const start = `<${tag.slice(2, -1)}`
  const isOf = ({ from: at }: SyntaxNode) =>
    before.sliceDoc(at, at + start.length) === start &&
    !NAME.test(before.sliceDoc(at + start.length, at + start.length + 1))
  let node = ensureSyntaxTree(before, before.doc.length, PATIENCE_MS)?.resolveInner(from, 1) ?? null
  const elements: SyntaxNode[] = []
  for (; node; node = node.parent) if (node.name.endsWith('Element') && isOf(node)) elements.push(node)
  return elements.length > 0 && elements.every(({ lastChild }) => lastChild?.name.endsWith('CloseTag'))
}

const NAME = /[\w:.-]/
