/** Replaces the one place where the old text stands. Fails with a sentence for the model when it isn't just one. */
export function editText(path: string, text: string, oldText: string, newText: string): string {
  const isWindowsText = text.includes('\r\n')
  const asInFile = (piece: string) => (isWindowsText ? piece.replace(/\r?\n/g, '\r\n') : piece)
  const old = asInFile(oldText)
  const pieces = old === '' ? [text] : text.split(old)
  const count = pieces.length - 1
  if (count === 0)
    throw new Error(`old_text was not found in ${path}. Read the file again and copy the text exactly.`)
  if (count > 1)
    throw new Error(
      `old_text appears ${count} times in ${path}; include more surrounding lines so it is unique.`,
    )
  return pieces.join(asInFile(newText))
}
