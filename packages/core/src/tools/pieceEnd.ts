/**
 * Where a piece of a text ends that begins at a place and has at most so many characters: with a line where it can, since
 * half of a line, such as a sum without its last figures, would be taken for all of it.
 */
export function pieceEnd(text: string, begin: number, most: number): number {
  const end = begin + most
  if (end >= text.length) return text.length
  const lineEnd = text.lastIndexOf('\n', end - 1) + 1
  if (lineEnd > begin + most / 2) return lineEnd
  // An emoji takes two places, and cut in half it would be lost from both pieces.
  return /[\uD800-\uDBFF]/.test(text.charAt(end - 1)) ? end - 1 : end
}
