/** The beginning of a line that holds only a comment, in whatever language. */
const COMMENT = /^[\s{([]*(?:\/\/|\/\*|#|--|;|%|<!--|rem\b)[\s/*#!;%(<[-]*/i
const DOTS = /^(?:\.{3}|…)/
/** The same without a comment; code can begin with dots as well, as in "...options". */
const BETWEEN_DOTS = /^[([]?(?:\.{3}|…)[\w ]+(?:\.{3}|…)[)\]]?$/
const REST =
  /\b(?:existing|other|previous|remaining|rest of|same)\b.*\b(?:as before|code|content|file|functions?|lines|methods?|same|unchanged)\b/i

/**
 * Whether a model wrote something like "... existing code ..." where it left out a part of the file, so that its text
 * can't stand for all of it. What the file itself says already is no such sign.
 */
export function leavesOut(proposal: string, present: string): boolean {
  const before = present.split(/\r?\n/)
  const after = proposal.split(/\r?\n/)
  const known = new Set(before.map(line => line.trim()))
  return after.some(line => {
    if (known.has(line.trim())) return false
    const [comment] = COMMENT.exec(line) ?? []
    if (comment === undefined) return BETWEEN_DOTS.test(line.trim())
    const words = line.slice(comment.length)
    return DOTS.test(words) || (after.length < before.length && REST.test(words))
  })
}
