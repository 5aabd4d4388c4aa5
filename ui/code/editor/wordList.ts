import { autocompletion, moveCompletionSelection, selectedCompletionIndex } from '@codemirror/autocomplete'
import { type Extension, Prec } from '@codemirror/state'
import { type Command, keymap } from '@codemirror/view'

const goOn = moveCompletionSelection(true)

/** Tab would take the first word, so the way down leads on from there. */
const goToSecond: Command = view => selectedCompletionIndex(view.state) === null && goOn(view) && goOn(view)

/** The words that may be meant. Nothing is chosen yet when they show: who goes on to the next line wants none. */
export const wordList: Extension = [
  Prec.highest(keymap.of([{ key: 'ArrowDown', run: goToSecond }])),
  // Its icons are signs that many a font lacks.
  autocompletion({ selectOnOpen: false, icons: false }),
]
