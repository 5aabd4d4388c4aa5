/**
 * How well a query fits something that is known by several texts, the most important first. 0 means that it
 * doesn't: every word of the query has to occur somewhere.
 */
export function fuzzyScore(query: string, candidates: readonly string[]): number {
  const words = normaliseForSearch(query).split(' ').filter(Boolean)
  const texts = candidates.map(normaliseForSearch)
  let total = 0
  for (const word of words) {
    const best = Math.max(0, ...texts.map((text, index) => matchTier(word, text) * Math.max(1, 3 - index)))
    if (best === 0) return 0
    total += best
  }
  return total
}

/** Whether the characters of `word` occur in `text` in the same order, with or without others between. */
export function isSubsequence(word: string, text: string): boolean {
  let met = 0
  for (const character of text) {
    if (word.startsWith(character, met)) met += character.length
    if (met >= word.length) return true
  }
  return false
}

/** The words of a text, in the letters of any script, without case and accents. */
export function normaliseForSearch(text: string): string {
  return text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim()
}

function matchTier(word: string, text: string): number {
  if (` ${text} `.includes(` ${word} `)) return 12
  const at = text.indexOf(word)
  if (at === 0) return 10
  if (at > 0) return text[at - 1] === ' ' ? 8 : 4
  return word.length >= 3 && isSubsequence(word, text.replaceAll(' ', '')) ? 1 : 0
}
