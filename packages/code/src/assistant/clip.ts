export const TOOL_OUTPUT = 8_000

/** Leaves out the middle of a text that is too long. */
export function clip3(text: string, max = TOOL_OUTPUT): string {
  if (text.length <= max) return text
  const half = Math.floor(max / 2)
  const left = text.length - 2 * half
  return `${text.slice(0, half)}\n… (${left} characters left out) …\n${text.slice(text.length - half)}`
}
