import type { EditorState } from '@codemirror/state'
import type { EditorTabs } from './EditorTabs.ts'
import type { OpenFiles } from './OpenFiles.ts'

/** What Ctrl+K was pressed on. */
export interface InlineEditTarget {
  readonly path: string
  /** Where the selection began at that moment. */
  readonly from: number
  /** The selected code; nothing but blanks for a bare cursor. */
  readonly text: string
}

/** Begins an inline edit of what is selected, or at the cursor. */
export function startEdit({ active }: EditorTabs): InlineEditTarget | null {
  if (!active) return null
  const { from, to } = editedRange(active.state)
  const text = active.state.sliceDoc(from, to)
  active.edited = { from, to, text }
  return { path: active.path, from, text }
}

/**
 * On a blank line that is all of it, since what comes there may begin further left than the cursor. Whoever is in a line's
 * indentation means the code behind it.
 */
function editedRange({ selection: { main }, doc }: EditorState): {
  readonly from: number
  readonly to: number
} {
  if (!main.empty) return main
  const line = doc.lineAt(main.head)
  if (line.text.trim() === '') return line
  const code = line.from + line.text.search(/\S/)
  return main.head < code ? { from: code, to: code } : main
}

/** What stands before and after the code that is being edited, wherever it has moved since. */
export function textAround(
  tabs: EditorTabs,
  path: string,
): { readonly before: string; readonly after: string } {
  const file = tabs.find(path)
  if (!file?.edited) return { before: '', after: '' }
  const { from, to } = file.edited
  return { before: file.state.sliceDoc(0, from), after: file.state.sliceDoc(to) }
}

/** Opens the result of an inline edit as a review. Gives the reason when it doesn't fit any more. */
export function finishEdit(
  tabs: EditorTabs,
  files: OpenFiles,
  target: InlineEditTarget,
  code: string,
): string | null {
  const file = tabs.find(target.path)
  if (!file?.edited) return null
  const { doc } = file.state
  const { from, to, text } = file.edited
  // Ctrl+K may have been pressed on more of the code meanwhile.
  if (text !== target.text || doc.sliceString(from, to) !== text)
    return 'This code changed while the AI was writing. Select it again to edit it.'
  file.edited = null
  // Whole lines are replaced by whole lines.
  const replacement = text.endsWith('\n') && !code.endsWith('\n') ? `${code}\n` : code
  const proposed = doc.replace(from, to, file.state.toText(replacement))
  void files.reviewText(target.path, proposed, doc, 'AI edit (Ctrl+K)')
  return null
}
