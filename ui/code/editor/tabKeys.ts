import { acceptCompletion, moveCompletionSelection } from '@codemirror/autocomplete'
import { indentWithTab } from '@codemirror/commands'
import { indentUnit } from '@codemirror/language'
import { countColumn, EditorSelection } from '@codemirror/state'
import type { Command, KeyBinding } from '@codemirror/view'
import { acceptGhostText } from './ghostText.ts'

const chooseFirst = moveCompletionSelection(true)

const acceptFirst: Command = view => chooseFirst(view) && acceptCompletion(view)

/** Behind the first word of a line, whose indentation is then left alone. */
const goToNextStop: Command = ({ state, dispatch }) => {
  const { selection, doc, tabSize } = state
  const unit = state.facet(indentUnit)
  const before = selection.ranges.map(({ empty, head }) =>
    empty ? doc.sliceString(doc.lineAt(head).from, head) : '',
  )
  if (!before.every(text => text.trim())) return false
  const change = state.changeByRange(({ head }) => {
    const column = countColumn(doc.sliceString(doc.lineAt(head).from, head), tabSize)
    const insert = unit.startsWith('\t') ? '\t' : ' '.repeat(unit.length - (column % unit.length))
    return { changes: { from: head, insert }, range: EditorSelection.cursor(head + insert.length) }
  })
  dispatch(state.update(change, { scrollIntoView: true, userEvent: 'input' }))
  return true
}

/** What Tab does while no word of a list is chosen, and no snippet has a further field: the first that can be done. */
export const tabKeys: readonly KeyBinding[] = [
  { key: 'Tab', run: acceptGhostText },
  { key: 'Tab', run: acceptFirst },
  { key: 'Tab', run: goToNextStop },
  indentWithTab,
]
