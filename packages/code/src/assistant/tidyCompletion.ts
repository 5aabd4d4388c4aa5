const OPENING: Readonly<Record<string, string>> = { ')': '(', ']': '[', '}': '{' }

/**
 * A completion ends where the code after the cursor begins again, and without what only closes it. Between brackets, a
 * closing one that the model has put on a line of its own stays there.
 */
export function tidyCompletion(text: string, suffix: string): string {
  const plain = text.replaceAll('\r\n', '\n')
  const lines = plain.slice(0, endOf(plain, suffix)).split('\n')
  const next = suffix
    .split('\n')
    .find(line => line.trim() !== '')
    ?.trimEnd()
  const end = lines.findIndex((line, index) => index > 0 && line.trimEnd() === next)
  const kept = end < 0 ? lines.slice() : lines.slice(0, end)
  while (kept.length > 1 && /^[\s;,]*$/.test(kept.at(-1) ?? '')) kept.pop()
  const tidy = kept.join('\n').replace(/[ \t]+$/, '')
  const fillsBlock = lines[0]?.trim() === '' && suffix.charAt(0) in OPENING
  if (!fillsBlock || kept.length === lines.length) return tidy
  const [indentation = ''] = /^[ \t]*/.exec(lines.at(end) ?? '') ?? []
  return `${tidy}\n${indentation}`
}

/** Where the text would close a bracket, a quotation or an element that is closed behind the cursor already. */
function endOf(text: string, suffix: string): number {
  const [, closing = ''] = /^[ \t]*([)\]}'"`]|<\/[\w.:-]*)/.exec(suffix) ?? []
  const opening = closing.startsWith('</') ? closing.replace('/', '') : OPENING[closing]
  const count = (part: string, piece: string) => part.split(piece).length - 1
  let at = closing === '' ? -1 : text.indexOf(closing)
  while (at >= 0) {
    const before = text.slice(0, at)
    if (!opening || count(before, opening) <= count(before, closing)) return at
    at = text.indexOf(closing, at + 1)
  }
  return text.length
}
