export const TOOL_OUTPUT = 8_000

/** Leaves out the middle of a text that is too long. */
export function clip3(text: string, max = TOOL_OUTPUT): string {
  if (text.length <= max) return text
  const half = Math.floor(max / 2)
  const left = text.length - 2 * half
  return `${text.slice(0, half)}\n… (${left} characters left out) …\n${text.slice(text.length - half)}`
}

/** The same, but never leaves out what stands around the line, counted from 1. */
export function clipAround(line: number, text: string, max: number): string {
  const before = text.split('\n', line - 1).join('\n').length
  const after = text.length - before
  const room = Math.min(before, Math.max(Math.floor(max / 2), max - after))
  return clip3(text.slice(0, before), room) + clip3(text.slice(before), max - room)
}

/** Only these lines, counted from 1, and so many above and below each. */
export function clipToLines(text: string, places: readonly number[], around: number): string {
  const lines = text.split('\n')
  const isShown = (number: number) => places.some(place => Math.abs(place - number) <= around)
  const pieces: string[] = []
  let left = 0
  const tellLeft = () => {
    if (left > 0) pieces.push(`… (${left} lines left out) …`)
    left = 0
  }
  for (const [at, line] of lines.entries()) {
    if (isShown(at + 1)) {
      tellLeft()
      pieces.push(line)
    } else left += 1
  }
  tellLeft()
  return pieces.join('\n')
}

/** As many whole lines as fit. */
export function beginningOf(lines: readonly string[], characters: number): readonly string[] {
  let left = characters
  const end = lines.findIndex(line => {
    left -= line.length + 1
    return left < 0
  })
  return end < 0 ? lines : lines.slice(0, end)
}
