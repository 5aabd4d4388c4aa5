/**
 * The longest text that every match of a regular expression plainly contains; empty when there is none. Looking for
 * it first spares most files the slow way, line by line. What is hard to tell counts as no text.
 */
export function requiredText(source: string): string {
  // Characters by their numbers, and named groups.
  if (/\\[uxckpP]/.test(source)) return ''
  let rest = source.replace(/\\(?:\d+|.)/gs, GAP).replace(/\[[^\]]*\]/g, GAP)
  for (let outer = ''; outer !== rest; ) {
    outer = rest
    rest = rest.replace(/\([^()]*\)/g, GAP)
  }
  if (rest.includes('|')) return ''
  const pieces = rest.replace(/.(?:[*?]|\{[^}]*\}?)+/gs, GAP).split(/[\n.^$+*?{}()[\]]/)
  return pieces.reduce((longest, piece) => (piece.length > longest.length ? piece : longest))
}

/** No line of a file contains it. */
const GAP = '\n'
