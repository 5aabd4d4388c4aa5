/** The lines, counted from 1, that a text such as a compiler's output names in a file. */
export function placesIn(text: string, path: string): readonly number[] {
  const name = path.slice(path.lastIndexOf('/') + 1).replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
  // a.ts:12:5, a.ts(12,5), File "a.py", line 12
  const named = new RegExp(`(?<![\\w.-])${name}(?::|\\(|["']?,? (?:on |at )?line )(\\d{1,7})(?!\\d)`, 'g')
  return [...new Set(Array.from(text.matchAll(named), ([, line]) => Number(line)))]
}
