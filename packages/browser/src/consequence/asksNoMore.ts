import { normalizeLabel, WITHOUT_BLANKS } from './phrases.ts'
import { ASSURES } from './words/index.ts'

/** What the user has read of a step, and agreed to. */
export interface AgreedStep {
  /** What its button says: "Publish". */
  readonly name: string
  /** What else their question told, each thing for itself: "Garden party", "120 €". */
  readonly things: readonly string[]
}

/**
 * Whether a page only asks once more for what the user has just agreed to: "Are you sure?" or "Publish “Garden party”?", but not
 * "Publish it for everybody?".
 */
export function asksNoMore(question: string, { name, things }: AgreedStep): boolean {
  let rest = ` ${plain(question)} `
  const told = things.map(plain).filter(Boolean)
  for (const thing of told.toSorted((a, b) => b.length - a.length)) {
    rest = rest.replaceAll(WITHOUT_BLANKS.test(thing) ? thing : ` ${thing} `, ' ')
  }
  const named = plain(name)
  if (WITHOUT_BLANKS.test(named)) rest = rest.replaceAll(named, ' ')
  const own = named.split(' ')
  const words = rest.split(' ').filter(word => word && !own.includes(word))
  return words.length === 0 || ASSURES(words.join(' '))
}

function plain(text: string): string {
  return normalizeLabel(text)
    .replace(/[^\p{L}\p{N}\p{Sc}'’]+/gu, ' ')
    .trim()
}
