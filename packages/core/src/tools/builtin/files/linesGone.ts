/** The lines of a text that another one doesn't have as often, wherever they stand there. Blank ones don't count. */
export function linesGone(before: string, after: string): readonly string[] {
  const left = new Map<string, number>()
  for (const line of after.split(/\r?\n/)) left.set(line, (left.get(line) ?? 0) + 1)
  return before.split(/\r?\n/).filter(line => {
    const count = left.get(line) ?? 0
    left.set(line, count - 1)
    return count <= 0 && line.trim() !== ''
  })
}
