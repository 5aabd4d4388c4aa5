import { type Charset, charsetName } from '@velmora/ground'

/** Follows a text that isn't in UTF-8: who sees strange letters in it, in another program, may ask why. */
export function storedNote(charset: Charset): string {
  return charset === 'utf-8' ? '' : `\n\n[The file is stored as ${charsetName(charset)}.]`
}

/** Models write back what they have read, and may take the note for a part of it. */
export function withoutStoredNote(content: string): string {
  return content.replace(/\n\n\[The file is stored as [\w-]+\.\]\n?$/, '')
}
