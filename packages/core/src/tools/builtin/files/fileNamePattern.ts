/**
 * A pattern over whole file names, without regard to case: "*" stands for any run of characters, "?" for exactly
 * one, separators excepted. A "**" for folders in front changes nothing, since the search goes through all of them.
 *
 * Each piece between two stars is taken where it first fits and never tried again further on. A later place could
 * not help, and trying them all takes for ever on a name such as "aaaaaaaa".
 */
export function globToFilenameRegExp(pattern: string): RegExp {
  const names = pattern.replace(/^(?:\*\*\/)+/, '').replace(/[*?]*\*[*?]*/g, questionsFirst)
  const [first = '', ...rest] = names.split('*').map(pieceSource)
  const last = rest.pop()
  if (last === undefined) return new RegExp(`^${first}$`, 'iu')
  const middle = rest.map((piece, index) => `(?=(${ANY}*?${piece}))\\${index + 1}`).join('')
  return new RegExp(`^${first}${middle}${ANY}*${last}$`, 'iu')
}

const ANY = '[^/\\\\]'

/** "*??" says the same as "??*", but would try every place for the two. */
function questionsFirst(wildcards: string): string {
  return `${wildcards.replaceAll('*', '')}*`
}

function pieceSource(piece: string): string {
  return piece.replace(/[\\^$.+()[\]{}|/]/g, '\\$&').replaceAll('?', ANY)
}
