import { TextBuilder } from './TextBuilder.ts'

/** Makes every run of white space one blank. */
export function collapsed(text: string): string {
  // A single blank is as it should be: finding those too takes several times as long, and so does replacing.
  return inPieces(text, piece => piece.split(/\s{2,}|[^\S ]/).join(' '))
}

export function onOneLine(text: string): string {
  return collapsed(text).trim()
}

const PIECE = 10_000

/**
 * Tidies the white space of a text. One replacement at millions of places takes ten times as long as many with few.
 * No piece ends in white space, so none tears a run of it apart.
 */
function inPieces(text: string, tidy: (piece: string) => string): string {
  if (text.length <= PIECE) return tidy(text)
  const tidied = new TextBuilder()
  let begin = 0
  while (begin < text.length) {
    let end = begin + PIECE
    while (end < text.length && /\s/.test(text.charAt(end - 1))) end++
    tidied.add(tidy(text.slice(begin, end)))
    begin = end
  }
  return tidied.text
}
