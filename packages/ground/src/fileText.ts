import { isUtf8 } from 'node:buffer'
import {
  charsetOfLanguage,
  decodeOlder,
  encodeOlder,
  FIRST_SECOND,
  isWrittenIn,
  type OlderCharset,
  olderCharacterBegin,
} from './olderCharset.ts'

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
  older = charsetOfLanguage(),
): { readonly text: string; readonly form: TextForm } {
  const charset = isWhole ? charsetOf(bytes, older, () => bytes) : charsetOfPart(bytes, bytes, older)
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
 * Windows writes some texts in UTF-16, with a mark in front. What isn't UTF-8 either is read in the character set of the
 * user's language if that fits, and else in Windows-1252, in which every byte is a character of its own: whatever the file
 * is really written in, what nobody changes keeps its bytes.
 */
export type Charset = 'utf-8' | 'utf-16le' | OlderCharset

/** As people write it. */
export function charsetName(charset: Charset): string {
  return NAMES[charset] ?? charset.replace('windows', 'Windows')
}

const NAMES: Partial<Record<Charset, string>> = {
  'utf-8': 'UTF-8',
  'utf-16le': 'UTF-16',
  shift_jis: 'Shift_JIS',
  gbk: 'GBK',
  big5: 'Big5',
  'euc-kr': 'EUC-KR',
}

const MARK = '\uFEFF'

export function withoutMark(text: string): string {
  return text.startsWith(MARK) ? text.slice(MARK.length) : text
}

/** Of a part of a text file, given its first bytes, too. Characters may be cut off at both ends of the part. */
export function charsetOfPart(part: Buffer, firstBytes: Buffer, older = charsetOfLanguage()): Charset {
  const begins = firstBytes === part
  return charsetOf(firstBytes, older, charset => {
    if (charset === 'utf-8') {
      const begin = begins ? 0 : part.findIndex(byte => !isInCharacter(byte))
      return part.subarray(begin, lastCharacter(part))
    }
    const begin = begins ? 0 : part.findIndex(byte => byte < FIRST_SECOND) + 1
    return part.subarray(begin, olderCharacterBegin(part, part.length, charset))
  })
}

function charsetOf(
  firstBytes: Buffer,
  older: OlderCharset,
  /** The characters to judge, which begin and end otherwise in each character set. */
  bytesIn: (charset: 'utf-8' | OlderCharset) => Buffer,
): Charset {
  if (firstBytes[0] === 0xff && firstBytes[1] === 0xfe) return 'utf-16le'
  if (isUtf8(bytesIn('utf-8'))) return 'utf-8'
  return older !== 'windows-1252' && isWrittenIn(bytesIn(older), older) ? older : 'windows-1252'
}

export function decodeText(bytes: Buffer, charset: Charset): string {
  return charset === 'utf-8' || charset === 'utf-16le' ? bytes.toString(charset) : decodeOlder(bytes, charset)
}

function encodeText(text: string, charset: Charset): Buffer {
  return charset === 'utf-8' || charset === 'utf-16le'
    ? Buffer.from(text, charset)
    : encodeOlder(text, charset)
}

/** Where the character begins that a place in a text lies in. */
export function characterBegin(bytes: Buffer, place: number, charset: Charset): number {
  if (place >= bytes.length) return bytes.length
  if (charset === 'utf-16le') {
    const unit = place - (place % 2)
    const isSecondHalf = ((bytes[unit + 1] ?? 0) & 0xfc) === 0xdc
    return isSecondHalf && unit > 0 ? unit - 2 : unit
  }
  if (charset !== 'utf-8') return olderCharacterBegin(bytes, place, charset)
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
