import { isUtf8 } from 'node:buffer'

/** How a text stands in its file. Whoever writes the file back keeps it. */
export interface TextForm {
  readonly charset: Charset
  /** A mark stands in front of some texts, by which programs know the character set. */
  readonly isMarked: boolean
  /** The one of most lines. */
  readonly lineEnd: '\n' | '\r\n'
}

export const PLAIN_FORM: TextForm = { charset: 'utf-8', isMarked: false, lineEnd: '\n' }

/**
 * The text of a file, or of its beginning, whose last character may be cut off. What isn't a text holds null
 * characters.
 */
export function textOfFile(
  bytes: Buffer,
  isWhole = true,
): { readonly text: string; readonly form: TextForm } {
  const found = charsetOfPart(bytes, bytes)
  const charset = isWhole && found === 'utf-8' && !isUtf8(bytes) ? 'windows-1252' : found
  const marked = decodeText(bytes, charset)
  const text = withoutMark(marked)
  return { text, form: { charset, isMarked: text !== marked, lineEnd: lineEndOf(text) } }
}

/** Throws when the character set lacks a character of the text. Line ends are written as they are. */
export function bytesOfFile(text: string, { charset, isMarked }: TextForm): Buffer {
  return encodeText(isMarked && !text.startsWith(MARK) ? MARK + text : text, charset)
}

/** Models and editors write plain line feeds, whatever they have read. A text that holds others knows what it does. */
export function withLineEnds(text: string, lineEnd: TextForm['lineEnd']): string {
  return text.includes('\r\n') ? text : text.replaceAll('\n', lineEnd)
}

/**
 * Windows writes some texts in UTF-16, with a mark in front. What isn't UTF-8 either counts as Windows-1252, in which
 * every byte is a character of its own: whatever the file is really written in, what nobody changes keeps its bytes.
 */
export type Charset = 'utf-8' | 'utf-16le' | 'windows-1252'

const MARK = '\uFEFF'

export function withoutMark(text: string): string {
  return text.startsWith(MARK) ? text.slice(MARK.length) : text
}

/** Of a part of a text file, given its first bytes, too. Characters may be cut off at both ends of the part. */
export function charsetOfPart(part: Buffer, firstBytes: Buffer): Charset {
  if (firstBytes[0] === 0xff && firstBytes[1] === 0xfe) return 'utf-16le'
  const begin = firstBytes === part ? 0 : part.findIndex(byte => !isInCharacter(byte))
  return isUtf8(part.subarray(begin, lastCharacter(part))) ? 'utf-8' : 'windows-1252'
}

export function decodeText(bytes: Buffer, charset: Charset): string {
  if (charset !== 'windows-1252') return bytes.toString(charset)
  return bytes.toString('latin1').replace(/[\x80-\x9F]/g, code => OWN[code.charCodeAt(0) - 0x80] ?? code)
}

function encodeText(text: string, charset: Charset): Buffer {
  if (charset !== 'windows-1252') return Buffer.from(text, charset)
  return Buffer.from(text.replace(/[^\0-\x7F\xA0-\xFF]/gu, codeOf), 'latin1')
}

/** The characters from 80 to 9F, in which Windows-1252 differs from Latin-1. */
const OWN = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8DŽ\x8F\x90‘’“”•–—˜™š›œ\x9DžŸ'

function codeOf(character: string): string {
  const place = OWN.indexOf(character)
  if (place >= 0) return String.fromCharCode(0x80 + place)
  throw new Error(
    `it isn't written in UTF-8 but in an older character set, which has no "${character}". Nothing was changed. Leave that character out, or write to a new file.`,
  )
}

/** Where the character begins that a place in a text lies in. */
export function characterBegin(bytes: Buffer, place: number, charset: Charset): number {
  if (charset === 'windows-1252' || place >= bytes.length) return Math.min(place, bytes.length)
  if (charset === 'utf-16le') {
    const unit = place - (place % 2)
    const isSecondHalf = ((bytes[unit + 1] ?? 0) & 0xfc) === 0xdc
    return isSecondHalf && unit > 0 ? unit - 2 : unit
  }
  let begin = place
  while (begin > 0 && isInCharacter(bytes[begin])) begin--
  return begin
}

/** Whether UTF-8 continues a character with a byte. */
function isInCharacter(byte = 0): boolean {
  return (byte & 0xc0) === 0x80
}

/** Where the last character begins that takes several bytes, or the end when none stands there. */
function lastCharacter(bytes: Buffer): number {
  const tail = bytes.subarray(-3)
  const lead = tail.findLastIndex(byte => byte >= 0xc0)
  return lead < 0 ? bytes.length : bytes.length - tail.length + lead
}

function lineEndOf(text: string): TextForm['lineEnd'] {
  let ofWindows = 0
  let plain = 0
  for (let at = text.indexOf('\n'); at >= 0; at = text.indexOf('\n', at + 1))
    if (text[at - 1] === '\r') ofWindows++
    else plain++
  return ofWindows > plain ? '\r\n' : '\n'
}
