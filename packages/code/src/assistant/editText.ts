/**
 * Replaces the one place where the old text stands, whatever its lines end in. Gives line feeds only. Fails with a
 * sentence for the model when it isn't just one place.
 */
export function editText(path: string, text: string, oldText: string, newText: string): string {
  const [whole, old, changed] = [text, oldText, newText].map(each => each.replaceAll('\r\n', '\n'))
  const pieces = old ? (whole ?? '').split(old) : []
  if (pieces.length < 2)
    throw new Error(`old_text was not found in ${path}. Read the file again and copy the text exactly.`)
  if (pieces.length > 2)
    throw new Error(
      `old_text appears ${pieces.length - 1} times in ${path}; include more surrounding lines so it is unique.`,
    )
  return pieces.join(changed)
}
