import { gotoLine } from '@codemirror/search'
import { type Command, getDialog } from '@codemirror/view'

/** Asks for a line. The editor's own command leaves the keyboard nowhere, since it looks for it outside our tree. */
export const goToLine: Command = view => {
  gotoLine(view)
  const dialog = getDialog(view, 'cm-goto-line')?.dom
  const backToText = () => setTimeout(() => dialog?.isConnected || view.focus())
  for (const end of ['keydown', 'click']) dialog?.addEventListener(end, backToText)
  return true
}
