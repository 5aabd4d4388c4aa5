import type { Target } from '../types/action.ts'

/**
 * Whoever names a file or writes an address can make it look like another one: by characters that turn the direction
 * of what follows them, or by a line break that begins a line of its own. Here these stand as codes, as in
 * "invoice\u202Efdp.exe".
 */
export function plainLine(text: string): string {
  return text.replace(DISGUISES, codeOf)
}

/** What an action touches, as the user can judge it. Only a text keeps its lines. */
export function plainTarget({ kind, value }: Target): Target {
  if (kind !== 'text') return { kind, value: plainLine(value) }
  return { kind, value: value.replace(DISGUISES, found => (/[\t\n\r]/.test(found) ? found : codeOf(found))) }
}

const DISGUISES = /[\p{Cc}\p{Bidi_Control}\u2028\u2029]/gu

function codeOf(character: string): string {
  return `\\u${character.charCodeAt(0).toString(16).toUpperCase().padStart(4, '0')}`
}
