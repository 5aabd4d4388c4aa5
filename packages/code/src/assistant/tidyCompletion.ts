/** A completion ends where the code after the cursor begins again, and without what only closes it. */
export function tidyCompletion(text: string, suffix: string): string {
  const lines = text.replaceAll('\r\n', '\n').split('\n')
  const next = suffix
    .split('\n')
    .find(line => line.trim() !== '')
    ?.trimEnd()
  const repeated = lines.findIndex((line, index) => index > 0 && line.trimEnd() === next)
  const kept = repeated < 0 ? lines : lines.slice(0, repeated)
  while (kept.length > 1 && /^[\s;,]*$/.test(kept.at(-1) ?? '')) kept.pop()
  return kept.join('\n').replace(/[ \t]+$/, '')
}
