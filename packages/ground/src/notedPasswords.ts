import { isCode, isPlaceholder, isSaidOfPassword } from './isCode.ts'
import { isRecord } from './json.ts'
import { textIn } from './members.ts'
import { LIKELY_PASSWORD_WORDS, PASSWORD_WORDS } from './passwordWords.ts'

/** Stands in every text that holds one. */
export const NOTED_HINT = `${PASSWORD_WORDS}|${LIKELY_PASSWORD_WORDS}|password`

/** Hides passwords as people write them down, such as "Mot de passe du Wi-Fi : secret". */
export function withoutNotedPasswords(text: string, replacement: string): string {
  return text.replace(NOTED, (all: string, ...found: readonly unknown[]) => {
    const groups = found.at(-1)
    const value = isRecord(groups) ? textIn(groups, 'value') : ''
    const isSecret = isRecord(groups) && isNoted(groups, value) && !isPlaceholder(value)
    return isSecret ? all.slice(0, all.length - value.length) + replacement : all
  })
}

/** A few words that tell what it is for, before a colon: no part of a page or a program. */
const PURPOSE = String.raw`(?:(?:[^\S\n]{1,3}[\p{L}\d().&’'-]{1,30}){1,4}(?=[^\S\n]?\*{0,2}[:：]\*{0,2}[^\S\n]))?`

const SHORTEST = 4

const NOTED = new RegExp(
  [
    `(?:(?<certain>${PASSWORD_WORDS})|(?<likely>${LIKELY_PASSWORD_WORDS})|(?<english>(?<![\\p{L}\\d_.])password))`,
    `(?<purpose>${PURPOSE})`,
    String.raw`(?<link>["']?\*{0,2}[^\S\n]{0,3}(?:[:：]|=>?)\*{0,2}[^\S\n]{0,3}["'«„“${'`'}]?)`,
    String.raw`(?<value>[^\s"',;«»“”${'`'}*]{${SHORTEST},300})(?=(?<more>[^\S\n]*[^\s*])?)`,
  ].join(''),
  'giu',
)

function isNoted(found: Readonly<Record<string, unknown>>, value: string): boolean {
  const { certain, likely, english, purpose, more } = found
  const link = textIn(found, 'link')
  // Only the label of a field on a page, or of a question in a program.
  if (value.replace(/<[^<>]*>?|\\[nrt]$/g, '').length < SHORTEST) return false
  if (isSaidOfPassword(value)) return false
  const isWord = /^[\p{L}.()]+$/u.test(value)
  // Programs write "password: string" and "passwort: string".
  const isInCode = /^\p{Ll}+$/u.test(`${certain ?? likely ?? english}`)
  if (isInCode && isCode(value)) return false
  // All others that programs write as well have a pattern of their own.
  if (english && !purpose && !link.includes('*'))
    return !isInCode && !more && link.includes(':') && /^\p{L}+$/u.test(value)
  if (purpose && NO_PASSWORD.test(value)) return false
  if (!isWord) return !isInCode || !english
  // "Hasło: Razem możemy więcej" is a motto.
  return !isInCode && !(more && (purpose || likely))
}

/** What else is told of a password: where and when it was changed, and for whom. */
const NO_PASSWORD = /^(?:https?:|www\.|\d{1,4}[.:/-]\d|[^@]+@[^@]+\.\p{L}+$)/iu
