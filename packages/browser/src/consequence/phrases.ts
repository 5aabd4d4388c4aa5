export type Matcher = (text: string) => boolean

/** A label in comparable form: without accents, in small letters, its words parted by single blanks. */
export function normalizeLabel(text: string): string {
  return text
    .normalize('NFD')
    .replace(/\p{M}+/gu, '')
    .toLowerCase()
    .replaceAll('ς', 'σ')
    .replace(/[-_/]+/g, ' ')
    .replace(/\s+/g, ' ')
    .trim()
}

/** Whether one of the phrases, which commas part, stands in a text as whole words. */
export function phrases(list: string): Matcher {
  const pattern = new RegExp(`(?<![\\p{L}\\p{N}])${anyOf(list)}`, 'u')
  return text => pattern.test(text)
}

/** Whether a text begins with one of the phrases, after any signs such as "+" or "×". */
export function prefixPhrases(list: string): Matcher {
  const pattern = new RegExp(`^[^\\p{L}\\p{N}]*${anyOf(list)}`, 'u')
  return text => pattern.test(text)
}

/** Letters and digits of every script belong to a word; `\b` knows only Latin ones. */
function anyOf(list: string): string {
  // A line of the list may end within a phrase.
  const alternatives = list.trim().replace(/\s+/g, ' ').split(', ')
  return `(?:${alternatives.join('|')})(?![\\p{L}\\p{N}])`
}
