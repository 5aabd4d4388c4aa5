import { type Charset, characterBegin, decodeText, defaultRedactor } from '@velmora/ground'

interface TextPart {
  readonly text: string
  /** Where in the bytes the part begins and ends. */
  readonly begin: number
  readonly end: number
}

/**
 * The part of a text that begins at a place and has at most so many bytes and characters, without its secrets. It ends
 * with a line where it can. The bytes reach beyond both ends of the part: of a secret that the cut halves, neither half
 * would be recognised alone. The part that it ends in shows a mark in its place.
 */
export function textPart(
  bytes: Buffer,
  charset: Charset,
  place: number,
  { maxBytes, maxChars }: { readonly maxBytes: number; readonly maxChars: number },
): TextPart {
  const clean = (end: number) => defaultRedactor.redact(decodeText(bytes.subarray(0, end), charset), 'model')
  const whole = clean(bytes.length)
  /** Where in the clean text stands what follows a place. */
  const cleanPlace = (end: number) => commonLength(clean(end), whole)

  const begin = characterBegin(bytes, place, charset)
  const from = cleanPlace(begin)
  let end = characterBegin(bytes, begin + maxBytes, charset)
  let to = cleanPlace(end)
  while (to - from > maxChars) {
    end = characterBegin(bytes, begin + Math.floor(((end - begin) * maxChars) / (to - from)), charset)
    to = cleanPlace(end)
  }
  const lineEnd = end < bytes.length ? lastLineEnd(bytes, end, charset) : end
  if (lineEnd > (begin + end) / 2)
    return { text: whole.slice(from, cleanPlace(lineEnd)), begin, end: lineEnd }
  return { text: whole.slice(from, to), begin, end }
}

function lastLineEnd(bytes: Buffer, end: number, charset: Charset): number {
  return charset === 'utf-16le'
    ? bytes.lastIndexOf('\n', end - 2, 'utf16le') + 2
    : bytes.lastIndexOf('\n', end - 1) + 1
}

function commonLength(one: string, other: string): number {
  if (other.startsWith(one)) return one.length
  let same = 0
  while (one[same] === other[same]) same++
  return same
}
