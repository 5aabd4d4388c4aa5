export interface SplitReply {
  readonly body: string
  /** What the model changed and why; absent when it changed nothing. */
  readonly changed?: string
}

/** Only a line that begins with the marker is a note: the word itself may stand in any answer. */
const NOTE = /(?:^|\n)\**changed\b:?\**:?\s*([\s\S]+)$/i

/** Takes the note of an improved answer apart from the answer. Some models begin with it, in a paragraph of its own. */
export function splitChangedNote(text: string): SplitReply {
  const found = NOTE.exec(text)
  if (!found) return { body: text }
  const [, behind = ''] = found
  const before = text.slice(0, found.index).trim()
  const [note = '', ...answer] = before === '' ? behind.split('\n\n') : [behind]
  const body = before || answer.join('\n\n').trim()
  const changed = note.replaceAll('*', '').trim()
  return /^(nothing\.?)?$/i.test(changed) ? { body } : { body, changed }
}
