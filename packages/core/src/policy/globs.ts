/**
 * "*" stands for any run of characters, separators and line breaks included, "?" for exactly one. The whole value
 * must match; letter case doesn't count.
 */
export function matchGlob(value: string, pattern: string): boolean {
  return matchWildcards(foldCase(value), foldCase(pattern), () => true)
}

export function matchAnyGlob(value: string, patterns: readonly string[]): boolean {
  return patterns.some(pattern => matchGlob(value, pattern))
}

/** Whether every name that the glob `inner` can match is matched by the glob `outer`. */
export function globCovers(outer: string, inner: string): boolean {
  return matchWildcards(foldCase(inner), foldCase(outer), character => character !== '*')
}

/** A Greek sigma has another small letter at the end of a word, and a pattern may end earlier than the word. */
function foldCase(text: string): string {
  return text.toLowerCase().replaceAll('ς', 'σ')
}

/**
 * After a mismatch only the last star is given one more character, so no pattern can make this take longer than
 * the product of both lengths. A regular expression made of the pattern could.
 */
function matchWildcards(value: string, pattern: string, fitsOne: (character: string) => boolean): boolean {
  let at = 0
  let next = 0
  let star = -1
  let retry = 0
  while (at < value.length) {
    const wanted = pattern[next]
    const character = value.charAt(at)
    if (wanted === '*') {
      star = next++
      retry = at
    } else if (wanted === '?' ? fitsOne(character) : wanted === character) {
      at++
      next++
    } else if (star >= 0) {
      next = star + 1
      at = ++retry
    } else {
      return false
    }
  }
  while (pattern[next] === '*') next++
  return next === pattern.length
}
