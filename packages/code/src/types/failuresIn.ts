/**
 * What a failed command has printed, for a reader who has room for only a part of it: each failure with what follows
 * it, and the end. The text has no colours.
 */
export function failuresIn(output: string, most: number): string {
  if (output.length <= most) return output
  const lines = output.split('\n').map(line => (line.length > LONGEST ? `${line.slice(0, LONGEST)}…` : line))
  const distances = distancesIn(lines)
  const byDistance = [...lines.keys()].sort((a, b) => (distances[a] ?? 0) - (distances[b] ?? 0) || a - b)
  // At first the places before and behind the text, with a note between them.
  const kept = new Set([-1, lines.length])
  let room = most - NOTE_LENGTH
  for (const index of byDistance) {
    const notes = 1 - Number(kept.has(index - 1)) - Number(kept.has(index + 1))
    room -= (lines[index]?.length ?? 0) + 1 + notes * NOTE_LENGTH
    if (room < 0) break
    kept.add(index)
  }
  return [...kept]
    .sort((a, b) => a - b)
    .slice(1)
    .flatMap((index, at, all) => {
      const from = (all[at - 1] ?? -1) + 1
      return [...leftOut(lines.slice(from, index)), ...lines.slice(index, index + 1)]
    })
    .join('\n')
}

/** A note in their place, unless it would be longer. */
function leftOut(lines: readonly string[]): readonly string[] {
  const [first = '', ...others] = lines
  if (others.length === 0 && first.length < NOTE_LENGTH) return lines
  return [`… (${lines.length} ${others.length === 0 ? 'line' : 'lines'} left out) …`]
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
