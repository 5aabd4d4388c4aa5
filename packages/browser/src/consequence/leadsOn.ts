import { normalizeLabel, withoutSigns } from './phrases.ts'
import { GOES_ON, NEXT } from './words/index.ts'

/** "Next", which takes along what was entered. */
export function leadsOn(label: string): boolean {
  const name = withoutSigns(normalizeLabel(label))
  return [NEXT, GOES_ON].some(matches => matches(name))
}
