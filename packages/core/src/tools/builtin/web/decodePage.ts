import { TextDecoder } from 'node:util'

const CHARSET = /charset=\s*["']?([\w-]+)/i
/** A page in which this can be read isn't in UTF-16, whatever it says. */
const META_CHARSET = /<meta[^>]*charset=["']?(?!utf-16)([\w-]+)/i

/** Where a page may name its character set itself. */
const HEAD_BYTES = 2_048

/** Reads the bytes of a page with the character set that its content type names, or else the page itself. */
export function decodePage(bytes: Uint8Array, type: string): string {
  const head = headOf(bytes)
  // As in browsers, a mark in front of the text comes before all that is said of it.
  const marked = MARKS.find(({ mark }) => head.startsWith(mark))?.charset
  const [, named = 'utf-8'] = CHARSET.exec(type) ?? META_CHARSET.exec(head) ?? []
  const decoder = decoderFor(marked ?? named.toLowerCase())
  // Decoding all at once takes a short cut that gets the quotes and dashes of windows-1252 wrong.
  return decoder.decode(bytes, { stream: true }) + decoder.decode()
}

function headOf(bytes: Uint8Array): string {
  return Buffer.from(bytes.subarray(0, HEAD_BYTES)).toString('latin1')
}

function decoderFor(charset: string): TextDecoder {
  try {
    return new TextDecoder(charset)
  } catch {
    return new TextDecoder()
  }
}

const MARKS = [
  { mark: '\xEF\xBB\xBF', charset: 'utf-8' },
  { mark: '\xFF\xFE', charset: 'utf-16le' },
]
