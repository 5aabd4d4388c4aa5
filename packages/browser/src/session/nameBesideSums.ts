import { labelOf } from '../consequence/fields.ts'
import type { SnapshotElement } from './SnapshotElement.ts'
import { elementsIn } from './surroundings.ts'

/** What a link or an entry of a list is called without a sum beside its name, which goes up and down: "Savings 1,613.72". */
export function nameBesideSums(element: SnapshotElement): string {
  const texts = [element, ...elementsIn(element)].flatMap(({ content }) =>
    content.filter(part => typeof part === 'string'),
  )
  const names = texts.filter(text => !SUM.test(text))
  return names.length > 0 && names.length < texts.length ? names.join(' ') : labelOf(element) || element.text
}

const SUM = /^[-−+]?\s*\p{Sc}?\s*\d[\d.,'’\s]*[.,]\d{2}\s*\p{Sc}?$/u
