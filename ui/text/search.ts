/**
 * How well a query fits something that is known by several texts, the most important first. 0 means that it
 * doesn't: every word of the query has to occur somewhere.
 */
export function fuzzyScore(query: string, candidates: readonly string[]): number {
  return scoreWords(wordsOf(query), candidates.map(normaliseForSearch))
}

/** The same for words and texts that are normalised already, as where one query meets very many texts. */
export function scoreWords(words: readonly string[], texts: readonly string[]): number {
  let total = 0
  for (const word of words) {
    let best = 0
    for (const [index, text] of texts.entries())
      best = Math.max(best, matchTier(word, text) * Math.max(1, 3 - index))
    if (best === 0) return 0
    total += best
  }
  return total
}

export function wordsOf(query: string): readonly string[] {
  return normaliseForSearch(query).split(' ').filter(Boolean)
}

/** Whether the characters of `word` occur in `text` in the same order, with or without others between. */
function isSubsequence(word: string, text: string): boolean {
  let from = 0
  for (const character of word) {
    const at = text.indexOf(character, from)
    if (at < 0) return false
    from = at + character.length
  }
  return true
}

/** The words of a text, in the letters of any script, without case and accents. */
export function normaliseForSearch(text: string): string {
  // Most texts, and much faster.
  if (ASCII.test(text))
    return text
      .toLowerCase()
      .replace(/[^a-z0-9]+/g, ' ')
      .trim()
  return text
    .toLowerCase()
    .normalize('NFKD')
    .replace(/[\u0300-\u036f]/g, '')
    .replace(/[^\p{L}\p{M}\p{N}]+/gu, ' ')
    .trim()
}

const ASCII = /^[\0-\x7f]*$/

function matchTier(word: string, text: string): number {
  const at = text.indexOf(word)
  if (at >= 0 && ` ${text} `.includes(` ${word} `)) return 12
  if (at === 0) return 10
  if (at > 0) return text[at - 1] === ' ' ? 8 : 4
  return word.length >= 3 && isSubsequence(word, text) ? 1 : 0
}
