export interface SplitReply {
  readonly body: string
  /** What the model changed and why; absent when it changed nothing. */
  readonly changed?: string
}

/** Only a line that begins with the marker is a note: the word itself may stand in any answer. */
const NOTE = /(?:^|\n)\**changed\b:?\**:?\s*([\s\S]+)$/i

/** Takes the closing note of an improved answer apart from the answer. */
export function splitChangedNote(text: string): SplitReply {
  const found = NOTE.exec(text)
  if (!found) return { body: text }
  const body = text.slice(0, found.index).trim()
  const changed = found[1]?.replaceAll('*', '').trim() ?? ''
  return /^(nothing\.?)?$/i.test(changed) ? { body } : { body, changed }
}
