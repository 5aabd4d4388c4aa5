import { TextBuilder } from './TextBuilder.ts'

const ENTITIES: ReadonlyMap<string, string> = new Map([
  ['amp', '&'],
  ['lt', '<'],
  ['gt', '>'],
  ['quot', '"'],
  ['apos', "'"],
  // An ordinary space: the reader has no use for lines that don't break.
  ['nbsp', ' '],
  ['mdash', '—'],
  ['ndash', '–'],
  ['hellip', '…'],
  ['rsquo', '’'],
  ['lsquo', '‘'],
  ['rdquo', '”'],
  ['ldquo', '“'],
  ['copy', '©'],
  ['reg', '®'],
  ['trade', '™'],
  ['middot', '·'],
  ['bull', '•'],
  ['euro', '€'],
  ['pound', '£'],
  ['laquo', '«'],
  ['raquo', '»'],
  ['times', '×'],
])

const REFERENCE = /&(?:#(\d+)|#x([\da-f]+)|([a-z]+));/iy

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
  const [, decimal, hex, name] = reference
  if (name) return ENTITIES.get(name.toLowerCase())
  const code = decimal ? Number.parseInt(decimal, 10) : Number.parseInt(hex ?? '', 16)
  return code > 0 && code < 0x110000 ? String.fromCodePoint(code) : undefined
}
