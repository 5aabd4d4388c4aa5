/**
 * The form in which models change a file that is too long to be written anew. They know it well, and it can be applied
 * exactly.
 */
export const PIECE_FORM = [
  '<<<<<<< SEARCH',
  'the old lines, copied exactly',
  '=======',
  'the new lines',
  '>>>>>>> REPLACE',
].join('\n')

const BEGIN = /^<{5,9} ?SEARCH\s*$/
const MIDDLE = /^={5,9}\s*$/
const END = /^>{5,9} ?REPLACE\s*$/

export function holdsPieces(proposal: string): boolean {
  return proposal.split('\n').some(line => BEGIN.test(line))
}

/** Puts every piece in its place: all of them, or it fails with a sentence for the user. Gives line feeds only. */
export function replacePieces(path: string, text: string, proposal: string): string {
  return piecesIn(proposal).reduce(
    (now, piece) => replacePiece(path, now, piece),
    text.replaceAll('\r\n', '\n'),
  )
}

/** The lines of each piece, between its first and its last. */
function piecesIn(proposal: string): readonly (readonly string[])[] {
  const pieces: string[][] = []
  let open: string[] | undefined
  for (const line of proposal.replaceAll('\r\n', '\n').split('\n')) {
    if (BEGIN.test(line)) {
      if (open) throw new Error(NOT_WHOLE)
      open = []
    } else if (open && END.test(line)) {
      pieces.push(open)
      open = undefined
    } else open?.push(line)
  }
  if (open) throw new Error(NOT_WHOLE)
  return pieces
}

const NOT_WHOLE = "This change isn't whole. Ask for it again."

function replacePiece(path: string, text: string, lines: readonly string[]): string {
  // Code may hold such a line itself, as where two branches meet: then as much is old as the file has.
  const splits = lines.flatMap((line, index) => {
    if (!MIDDLE.test(line)) return []
    return [{ old: lines.slice(0, index).join('\n'), now: lines.slice(index + 1).join('\n') }]
  })
  if (splits.length === 0) throw new Error(NOT_WHOLE)
  if (text === '' && splits[0]?.old === '') return `${splits[0].now}\n`
  // Whole lines, so that none is taken for the end of another.
  const found = splits
    .filter(({ old }) => old.trim() !== '')
    .map(({ old, now }) => replaceOnly(`\n${text}\n`, `\n${old}\n`, now === '' ? '\n' : `\n${now}\n`))
    .findLast(result => result !== 0)
  if (typeof found === 'string') return found.slice(1, -1)
  throw new Error(
    found === undefined
      ? `The lines that this replaces aren't in ${path} as it is now. Ask again with the file attached.`
      : `The lines that this replaces stand ${found} times in ${path}. Ask again for a piece with more of the lines around them.`,
  )
}

/** Replaces what stands in exactly one place; otherwise gives the number of places. */
export function replaceOnly(text: string, old: string, now: string): string | number {
  if (old === '') return 0
  const places: number[] = []
  for (let at = text.indexOf(old); at >= 0; at = text.indexOf(old, at + 1)) places.push(at)
  const [place = 0, ...more] = places
  if (places.length === 0 || more.length > 0) return places.length
  return text.slice(0, place) + now + text.slice(place + old.length)
}
