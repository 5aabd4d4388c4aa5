import { AdvisedError } from '../../problem.ts'
import { asSeen, hiddenIn, type SeenText, withoutReturn } from './seenText.ts'

/**
 * What hides a secret may be the heading of its column, or the name before it. Throws when the model would read it in the
 * changed text.
 */
export async function mustStayHidden(
  complete: string,
  known: readonly SeenText[],
  changed?: { readonly own: SeenText; readonly written: string },
): Promise<void> {
  const shown = new Map<string, string>()
  for (const { kept, seen } of known) {
    kept.forEach((line, at) => {
      const plain = withoutReturn(line)
      // What is hidden in one place is, wherever else the line stands.
      if (seen[at] !== undefined && (seen[at] !== plain || !shown.has(plain))) shown.set(plain, seen[at])
    })
  }
  const inChanged =
    changed?.own.kept.flatMap((line, at) => hiddenIn(line, changed.own.seen[at] ?? '') ?? []) ?? []
  const secrets = inChanged.filter(secret => !changed?.written.includes(secret))
  const { kept, seen } = await asSeen(complete)
  kept.forEach((line, at) => {
    const before = shown.get(withoutReturn(line))
    const now = seen[at] ?? ''
    if (now === before) return
    const hidden = before === undefined ? secrets : (hiddenIn(line, before) ?? [])
    if (hidden.some(secret => now.includes(secret))) throw bared(at + 1)
  })
}

function bared(line: number): AdvisedError {
  return new AdvisedError(
    `in line ${line} a secret would be told that Velmora hides. Nothing was changed.`,
    'It is known by what stands before it, or above its column: leave that as it is, or write it, too.',
  )
}
