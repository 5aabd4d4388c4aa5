import { BETWEEN } from '../session/rowText.ts'
import { hasSum, isTotal, SUMS } from './sums.ts'

/** As much as is read at a glance. */
const MAX_CHARS = 1_500
/** Even sums are too many beyond it. */
const MAX_SUMS_CHARS = 6_000
const MAX_LINE = 300

/** Whoever wants to know more than what the step is about sees the page itself. */
export const MAX_ASIDE = 500

/** Leaves out the middle of what is long, and with it no heading and no sum. */
export function shortened(lines: readonly string[], max = MAX_CHARS): string {
  const short = lines.map(withoutMiddle)
  const fromMiddle = [...short.keys()].slice(1).toSorted((a, b) => offCentre(a) - offCentre(b))
  const gone = new Set<number>()
  let length = short.join('\n').length
  const leaveOut = (indexes: readonly number[], max: number) => {
    for (const index of indexes) {
      if (length <= max) return
      gone.add(index)
      length -= (short[index]?.length ?? 0) + 1
    }
  }
  leaveOut(
    fromMiddle.filter(index => !hasSum(short[index] ?? '')),
    max,
  )
  leaveOut(
    fromMiddle.filter(index => !gone.has(index) && !isTotal(short[index] ?? '')),
    MAX_SUMS_CHARS,
  )
  return short
    .flatMap((line, index) => (gone.has(index) ? (gone.has(index - 1) ? [] : ['…']) : [line]))
    .join('\n')

  function offCentre(index: number): number {
    return Math.abs(index - lines.length / 2)
  }
}

/** As much as is read aloud in a few seconds. */
const MAX_GLANCE = 80

/** The beginning of a line that tells many things, with the sums that it names. */
export function atGlance(line: string): string {
  const pieces = line.split(BETWEEN)
  let length = 0
  const isSeen = (piece: string, index: number) => {
    length += piece.length + BETWEEN.length
    return index === 0 || length <= MAX_GLANCE || (hasSum(piece) && !pieces[0]?.includes(piece))
  }
  const seen = pieces.filter(isSeen)
  return seen.length < pieces.length ? `${seen.join(BETWEEN)} …` : line
}

function withoutMiddle(line: string): string {
  if (line.length <= MAX_LINE) return line
  const half = MAX_LINE / 2
  return line
    .split(SUMS)
    .map(part => (part.length <= MAX_LINE ? part : `${part.slice(0, half)} … ${part.slice(-half)}`))
    .join('')
}
