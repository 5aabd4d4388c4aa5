import { isUtf8 } from 'node:buffer'

/**
 * Windows writes some texts in UTF-16, with a mark in front. What isn't UTF-8 either counts as Windows-1252, in which
 * every byte is a character of its own: whatever the file is really written in, what nobody changes keeps its bytes.
 */
export type Charset = 'utf-8' | 'utf-16le' | 'windows-1252'

/** The character in front of some texts, by which programs know the character set. */
export const MARK = '\uFEFF'

export function withoutMark(text: string): string {
  return text.startsWith(MARK) ? text.slice(MARK.length) : text
}

/** Of a text file, or of its beginning, whose last character may be cut off. */
export function charsetOf(bytes: Buffer, isWhole = true): Charset {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le'
  return isUtf8(isWhole ? bytes : bytes.subarray(0, lastCharacter(bytes))) ? 'utf-8' : 'windows-1252'
}

export function decodeText(bytes: Buffer, charset: Charset): string {
  if (charset !== 'windows-1252') return bytes.toString(charset)
  return bytes.toString('latin1').replace(/[\x80-\x9F]/g, code => OWN[code.charCodeAt(0) - 0x80] ?? code)
}

/** Throws when the character set lacks a character of the text. */
export function encodeText(text: string, charset: Charset): Buffer {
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

/** Where the last character begins that takes several bytes, or the end when none stands there. */
function lastCharacter(bytes: Buffer): number {
  const tail = bytes.subarray(-3)
  const lead = tail.findLastIndex(byte => byte >= 0xc0)
  return lead < 0 ? bytes.length : bytes.length - tail.length + lead
}
