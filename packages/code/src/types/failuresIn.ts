/**
 * What a failed command has printed, for a reader who has room for only a part of it: each failure with what follows
 * it, and the end. The text has no colours.
 */
export function failuresIn(output: string, most: number): string {
  if (output.length <= most) return output
  const lines = output.split('\n').map(line => (line.length > LONGEST ? `${line.slice(0, LONGEST)}…` : line))
  const distances = distancesIn(lines)
  const byDistance = [...lines.keys()].sort((a, b) => (distances[a] ?? 0) - (distances[b] ?? 0) || a - b)
  let room = most
  const end = byDistance.findIndex(index => {
    room -= (lines[index]?.length ?? 0) + 1 + (distances[index] === 0 ? NOTE_LENGTH : 0)
    return room < 0
  })
  const kept = byDistance.slice(0, end < 0 ? lines.length : end).sort((a, b) => a - b)
  return [...kept, lines.length]
    .flatMap((index, at) => {
      const from = (kept[at - 1] ?? -1) + 1
      const left = index - from > 1 ? [`… (${index - from} lines left out) …`] : lines.slice(from, index)
      return [...left, ...lines.slice(index, index + 1)]
    })
    .join('\n')
}

const LONGEST = 500
const NOTE_LENGTH = 30
/** What stands before a failure tells little about it, and the end is mostly a summary. */
const BEFORE = 4

/** As test runners, compilers and languages begin to tell one. */
const FAILURE =
  /^\s*(?:not ok\b|[✖✕✗✘×●]|(?:-+ )?FAIL(?:ED|URE)?\b|E {2,}\S|Traceback\b|panic:|thread '.*' panicked|(?:[\w.]*(?:Error|Exception)|error|fatal)\b(?:\[\w+\])?:)|: (?:fatal )?error\b|\bFAILED$|\b\d+ fail(?:ed|ing|ures?)\b/
/** A row of a table, as of what the tests cover. */
const ROW = /(?:[|│].*){3}/

/** How far each line is from a failure, or from the end. */
function distancesIn(lines: readonly string[]): readonly number[] {
  const distances: number[] = []
  let distance = lines.length
  for (const line of lines) {
    distance = FAILURE.test(line) ? 0 : distance + 1
    distances.push(distance)
  }
  distance = 0
  for (let index = lines.length - 1; index >= 0; index--) {
    distance = Math.min(distance + BEFORE, distances[index] ?? 0)
    distances[index] = distance
  }
  return distances.map((each, index) => (ROW.test(lines[index] ?? '') ? each + lines.length : each))
}
