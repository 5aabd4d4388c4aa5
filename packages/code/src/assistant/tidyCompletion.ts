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
  const fillsBlock = lines[0]?.trim() === '' && /^[)\]}]/.test(suffix)
  const repeated = lines.findIndex(
    (line, index) => index > 0 && (fillsBlock ? line.trim() : line.trimEnd()) === next,
  )
  const kept = repeated < 0 ? lines.slice() : lines.slice(0, repeated)
  while (kept.length > 1 && /^[\s;,]*$/.test(kept.at(-1) ?? '')) kept.pop()
  const tidy = kept.join('\n').replace(/[ \t]+$/, '')
  if (!fillsBlock || kept.length === lines.length) return tidy
  const [indentation = ''] = /^[ \t]*/.exec(lines.at(repeated) ?? '') ?? []
  return `${tidy}\n${indentation}`
}
