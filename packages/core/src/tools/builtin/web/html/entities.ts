import { decodeHTMLStrict } from 'entities'
import { TextBuilder } from './TextBuilder.ts'

const REFERENCE = /&(?:#\d+|#x[\da-f]+|[a-z][a-z\d]*);/iy

/** Replaces references to characters, by name or number. One that names no character stays as it is written. */
export function decodeEntities(text: string): string {
  if (!text.includes('&')) return text
  const decoded = new TextBuilder()
  let read = 0
  for (let at = text.indexOf('&'); at >= 0; at = text.indexOf('&', at + 1)) {
    REFERENCE.lastIndex = at
    const character = characterOf(REFERENCE.exec(text))
    if (character === undefined) continue
    if (read < at) decoded.add(text.slice(read, at))
    decoded.add(character)
    read = REFERENCE.lastIndex
  }
  return decoded.text + text.slice(read)
}

function characterOf(reference: RegExpExecArray | null): string | undefined {
  if (!reference) return undefined
  const [written] = reference
  // An ordinary space: the reader has no use for lines that don't break.
  if (written === '&nbsp;') return ' '
  const character = decodeHTMLStrict(written)
  return character === written || character === UNKNOWN ? undefined : character
}

/** What stands for a number that names no character. */
const UNKNOWN = '\uFFFD'
