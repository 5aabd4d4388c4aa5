import type { PageReading } from './PageReading.ts'

/** By field, what stood there before somebody wrote what its page has sent away and shows again. */
export function textsBroughtBack(
  now: PageReading,
  before: PageReading,
  known: ReadonlyMap<string, string>,
): ReadonlyMap<string, string> {
  const first = new Map([...before.firstTexts, ...known])
  const written = new Map(
    [...first].map(([ref, text]) => [before.elements.get(ref)?.text.trim() ?? '', text] as const),
  )
  return new Map(
    [...now.elements.values()].flatMap(({ ref, role, text }) => {
      const stood = role === 'textbox' && text ? written.get(text.trim()) : undefined
      return stood === undefined ? [] : [[ref, stood] as const]
    }),
  )
}
