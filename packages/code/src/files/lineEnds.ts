/**
 * The text with the line ends of the one that it replaces: what was there before keeps its own, and a new line gets the
 * one of most. Models and editors write plain line feeds, whatever they have read.
 */
export function withLineEndsOf(present: string, text: string): string {
  if (!present.includes('\n')) return text
  const plain = text.replaceAll('\r\n', '\n')
  if (!present.includes('\r\n')) return plain
  const before = linesIn(present)
  const ofWindows = before.filter(line => line.endsWith('\r')).length
  if (ofWindows === before.length) return plain.replaceAll('\n', '\r\n')

  const most = ofWindows * 2 > before.length ? '\r' : ''
  const after = linesIn(plain)
  const rest = plain.slice(plain.lastIndexOf('\n') + 1)
  const start = countSame(before, after, index => index)
  const end = countSame(before.slice(start), after.slice(start), (index, { length }) => length - 1 - index)
  const known = new Map<string, string[]>()
  for (const line of before.slice(start, before.length - end)) {
    const lines = known.get(bare(line))
    if (lines) lines.push(line)
    else known.set(bare(line), [line])
  }
  const middle = after.slice(start, after.length - end).map(line => known.get(line)?.shift() ?? line + most)
  const lines = [...before.slice(0, start), ...middle, ...before.slice(before.length - end)]
  return lines.map(line => `${line}\n`).join('') + rest
}

/** Those that end, each without its line feed. */
function linesIn(text: string): readonly string[] {
  return text.split('\n').slice(0, -1)
}

function bare(line: string): string {
  return line.endsWith('\r') ? line.slice(0, -1) : line
}

/** How many lines are the same from one side on, whatever those before end in. */
export function countSame(
  before: readonly string[],
  after: readonly string[],
  at: (index: number, lines: readonly string[]) => number,
): number {
  const most = Math.min(before.length, after.length)
  let count = 0
  while (count < most && bare(before[at(count, before)] ?? '') === after[at(count, after)]) count++
  return count
}
