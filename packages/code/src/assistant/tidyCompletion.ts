const OPENING: Readonly<Record<string, string>> = { ')': '(', ']': '[', '}': '{' }

/**
 * A completion ends where the code after the cursor begins again, and without what only closes it. Between brackets, a
 * closing one that the model has put on a line of its own stays there.
 */
export function tidyCompletion(text: string, suffix: string): string {
  const lines = text.replaceAll('\r\n', '\n').split('\n')
  const next = suffix
    .split('\n')
    .find(line => line.trim() !== '')
    ?.trimEnd()
  const [bracket = ''] = suffix
  const fillsBlock = lines[0]?.trim() === '' && bracket in OPENING
  const repeated = lines.findIndex((line, index) => index > 0 && line.trimEnd() === next)
  const end = repeated < 0 && fillsBlock ? closingLine(lines, bracket) : repeated
  const kept = end < 0 ? lines.slice() : lines.slice(0, end)
  while (kept.length > 1 && /^[\s;,]*$/.test(kept.at(-1) ?? '')) kept.pop()
  const tidy = kept.join('\n').replace(/[ \t]+$/, '')
  if (!fillsBlock || kept.length === lines.length) return tidy
  const [indentation = ''] = /^[ \t]*/.exec(lines.at(end) ?? '') ?? []
  return `${tidy}\n${indentation}`
}

/** The last line, if it closes the bracket that is closed behind the cursor already; else -1. */
function closingLine(lines: readonly string[], bracket: string): number {
  const count = (character: string) => lines.join('\n').split(character).length
  const last = lines.findLastIndex(line => line.trim() !== '')
  const closesMore = count(bracket) > count(OPENING[bracket] ?? '')
  return closesMore && /^[\s)\]};,]*$/.test(lines[last] ?? '') ? last : -1
}
