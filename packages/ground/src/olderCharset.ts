import { TextDecoder } from 'node:util'
import { systemLocale } from './systemLocale.ts'

/** What texts were written in before UTF-8. Nothing in a text says which of them it is: that depends on its language. */
export type OlderCharset =
  | `windows-${1250 | 1251 | 1252 | 1253 | 1254 | 1255 | 1256 | 1257 | 1258 | 874}`
  | 'shift_jis'
  | 'gbk'
  | 'big5'
  | 'euc-kr'

/** The one of texts in a language, such as "pl-PL"; of the user's, when none is named. */
export function charsetOfLanguage(language?: string): OlderCharset {
  if (language === undefined) {
    ofUser ??= charsetOfLanguage(systemLocale() ?? Intl.DateTimeFormat().resolvedOptions().locale)
    return ofUser
  }
  const { language: name, script = '' } = new Intl.Locale(language).maximize()
  return OF_SCRIPT[script] ?? LATIN.find(([names]) => names.includes(name))?.[1] ?? 'windows-1252'
}

let ofUser: OlderCharset | undefined

const OF_SCRIPT: Readonly<Record<string, OlderCharset>> = {
  Cyrl: 'windows-1251',
  Grek: 'windows-1253',
  Hebr: 'windows-1255',
  Arab: 'windows-1256',
  Thai: 'windows-874',
  Jpan: 'shift_jis',
  Hans: 'gbk',
  Hant: 'big5',
  Kore: 'euc-kr',
}
const LATIN: readonly (readonly [languages: readonly string[], OlderCharset])[] = [
  [['bs', 'cs', 'hr', 'hu', 'pl', 'ro', 'sk', 'sl', 'sq', 'sr'], 'windows-1250'],
  [['az', 'tr', 'uz'], 'windows-1254'],
  [['et', 'lt', 'lv'], 'windows-1257'],
  [['vi'], 'windows-1258'],
]

export function decodeOlder(bytes: Uint8Array, charset: OlderCharset): string {
  const decoder = new TextDecoder(charset)
  // Decoding all at once takes a short cut that gets the quotes and dashes of windows-1252 wrong.
  return decoder.decode(bytes, { stream: true }) + decoder.decode()
}

/** Throws when the character set lacks a character of the text. */
export function encodeOlder(text: string, charset: OlderCharset): Buffer {
  const { codes } = tableOf(charset)
  const bytes = Buffer.alloc(2 * text.length)
  let length = 0
  for (let at = 0; at < text.length; at++) {
    const unit = text.charCodeAt(at)
    const code = codes[unit] ?? 0
    if (code === 0 && unit !== 0) throw lacking(String.fromCodePoint(text.codePointAt(at) ?? unit))
    if (code > 0xff) bytes[length++] = code >> 8
    bytes[length++] = code & 0xff
  }
  return bytes.subarray(0, length)
}

/** Whether the bytes make sense in that character set, and would come back the same. */
export function isWrittenIn(bytes: Buffer, charset: OlderCharset): boolean {
  const text = decodeOlder(bytes, charset)
  try {
    return !MEANINGLESS.test(text) && encodeOlder(text, charset).equals(bytes)
  } catch {
    return false
  }
}

/** What stands for bytes without a character, and characters of private use. */
const MEANINGLESS = /[\x80-\x9F\uE000-\uF8FF\uFFFD]/

/** Where the character begins that a place lies in, or that is cut off there. */
export function olderCharacterBegin(bytes: Buffer, place: number, charset: OlderCharset): number {
  if (!IN_TWO_BYTES.has(charset)) return place
  const { alone } = tableOf(charset)
  // Such a byte is never the second one of a character.
  let at = bytes.subarray(0, place).findLastIndex(byte => byte < FIRST_SECOND) + 1
  while (at < place) {
    const next = at + (alone.has(bytes[at] ?? 0) ? 1 : 2)
    if (next > place) return at
    at = next
  }
  return place
}

const IN_TWO_BYTES: ReadonlySet<OlderCharset> = new Set(['shift_jis', 'gbk', 'big5', 'euc-kr'])
export const FIRST_SECOND = 0x40

interface Table {
  /** The bytes of each character, as a number. */
  readonly codes: Uint16Array
  /** The bytes that are a character of their own. */
  readonly alone: ReadonlySet<number>
}

const tables = new Map<OlderCharset, Table>()

/** The system knows only how to read these character sets, so what it reads is turned round. */
function tableOf(charset: OlderCharset): Table {
  const known = tables.get(charset)
  if (known) return known
  const codes = new Uint16Array(0x10000)
  const alone = new Set<number>()
  const add = (code: number, ...bytes: readonly number[]): boolean => {
    const character = decodeOlder(Uint8Array.from(bytes), charset)
    const unit = character.charCodeAt(0)
    if (character.length !== 1 || character === '\uFFFD') return false
    codes[unit] ||= code
    return true
  }
  for (let byte = 0; byte <= 0xff; byte++) if (add(byte, byte)) alone.add(byte)
  if (IN_TWO_BYTES.has(charset))
    for (let first = 0x81; first < 0xff; first++)
      if (!alone.has(first))
        for (let second = FIRST_SECOND; second < 0xff; second++) add((first << 8) | second, first, second)
  const table = { codes, alone }
  tables.set(charset, table)
  return table
}

function lacking(character: string): Error {
  return new Error(
    `it isn't written in UTF-8 but in an older character set, which has no "${character}". Nothing was changed. Leave that character out, or write to a new file.`,
  )
}
