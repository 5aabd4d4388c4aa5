/** The lines that say something, such as the entries of a list that is typed one per line. */
export function splitLines(text: string): readonly string[] {
  return text
    .split('\n')
    .map(line => line.trim())
    .filter(Boolean)
}
