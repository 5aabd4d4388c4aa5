import { lookedUpOnce } from './lookedUpOnce.ts'

export type Matcher = (text: string) => boolean

/** A label in comparable form: without accents, in small letters, its words parted by single blanks. */
export const normalizeLabel = lookedUpOnce((text): string =>
  text
    .normalize('NFD')
    .replace(/\p{M}+/gu, '')
    .toLowerCase()
    .replaceAll('ς', 'σ')
    .replace(/[-_/]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim(),
)

/** Only the words and numbers of a text, in the same form. */
export function plainWords(text: string): string {
  return normalizeLabel(text)
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
}

/** A label without what stands around its words, such as "×", "…" or the number of what is new. */
export function withoutSigns(label: string): string {
  return label.replace(/^[^\p{L}]+|(?<=\p{L})[^\p{L}]+$/gu, '')
}

/** A name without what else does the same, as its end says: "Bold (Ctrl+B)", "Edit script or just double click". */
export function withoutShortcut(name: string): string {
  return name.replace(SHORTCUT, '').replace(DOUBLE_CLICK, '')
}

const DOUBLE_CLICK =
  /\s\p{L}+(?:\s\p{L}+)?\s(?:double|doppel|doppio|doble|duplo|dubbel)[\s-]?[ck]lic?k?\p{L}*$/iu

const SHORTCUT = /[([](?:(?:ctrl|control|strg|alt|shift|cmd|⌘|⌥|⇧)[\s+]*)*[^\s)\]]{1,2}[)\]]$/i

/** How the words of a label begin, by which a sentence that speaks of the same is found. */
export function stemsOf(label: string): readonly string[] {
  return label
    .split(' ')
    .filter(word => word.length > (WITHOUT_BLANKS.test(word) ? 1 : 3))
    .map(word => (WITHOUT_BLANKS.test(word) ? word.slice(0, 2) : ` ${word.slice(0, 4)}`))
}

/** The phrases of a list, which commas part. A line of the list may end within a phrase. */
export function phrasesOf(list: string): readonly string[] {
  return normalizeLabel(list).split(/ ?, ?/).filter(Boolean)
}

/** Whether one of the phrases stands in a text as whole words. */
export function phrases(list: string): Matcher {
  const pattern = new RegExp(anyOf(list), 'u')
  return text => pattern.test(normalizeLabel(text))
}

/** Splits a text where one of the phrases stands. */
export function partsBetween(list: string): (text: string) => readonly string[] {
  const pattern = new RegExp(`\\s*(?:${anyOf(list)})\\s*`, 'u')
  return text => text.split(pattern)
}

/** Whether a text begins with one of the phrases, after any signs such as "+" or "×". */
export function prefixPhrases(list: string): Matcher {
  const pattern = new RegExp(`^[^\\p{L}\\p{N}]*(?:${anyOf(list)})`, 'u')
  return text => pattern.test(normalizeLabel(text))
}

/** Whether a text is one of the phrases. */
export function wholePhrases(list: string): Matcher {
  const whole = new Set(phrasesOf(list))
  return text => whole.has(normalizeLabel(text))
}

/** Whether a name fits a phrase in which "…" stands for any words, and also for none; without a blank, for any letters. */
export function widePhrase(phrase: string): Matcher {
  const [start = '', ...more] = phrase.split('…')
  const end = more.pop() ?? ''
  return label =>
    `${label} `.startsWith(start) &&
    ` ${label}`.endsWith(end) &&
    more.every(part => ` ${label} `.includes(part))
}

/** Whether a label holds words of a list, in which "…" stands for any ending. */
export function holdsWords(list: string): Matcher {
  const without = remover(list)
  return text => without(normalizeLabel(text)) !== normalizeLabel(text)
}

/** Whether a label has no other words than those of a list. */
export function madeOf(list: string): Matcher {
  const without = remover(list)
  return text => text.trim() !== '' && !/[\p{L}\p{N}]/u.test(without(normalizeLabel(text)))
}

/** Takes the words of a list out of a label, the longest first. Chinese and Japanese ones are parts of a name. */
function remover(list: string): (label: string) => string {
  const phrases = phrasesOf(list).toSorted((a, b) => b.length - a.length)
  const parts = phrases.filter(phrase => WITHOUT_BLANKS.test(phrase))
  const groups = phrases.filter(phrase => phrase.includes(' '))
  const beginnings = phrases.filter(phrase => phrase.endsWith('…')).map(phrase => phrase.slice(0, -1))
  const whole = new Set(phrases)
  return label => {
    let rest = label
    for (const part of parts) rest = rest.replaceAll(part, ' ')
    for (const group of groups) rest = ` ${rest} `.replace(` ${group} `, ' ').trim()
    return rest.replace(/[\p{L}\p{N}]+/gu, word => {
      return whole.has(word) || beginnings.some(start => word.startsWith(start)) ? '' : word
    })
  }
}

/** Letters and digits of every script belong to a word; `\b` knows only Latin ones. */
function anyOf(list: string): string {
  const [words, parts] = [false, true].map(isPart =>
    phrasesOf(list)
      .filter(phrase => WITHOUT_BLANKS.test(phrase) === isPart)
      .join('|'),
  )
  const whole = `(?<![\\p{L}\\p{N}])(?:${words})(?![\\p{L}\\p{N}])`
  return [words && whole, parts].filter(Boolean).join('|')
}

/** Chinese and Japanese part no words. */
export const WITHOUT_BLANKS = /[\p{sc=Han}\p{sc=Hiragana}\p{sc=Katakana}]/u
