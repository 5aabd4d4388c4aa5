import { describeStep } from '../foresight/describeStep.ts'
import type { AskedStep } from '../foresight/Scene.ts'
import { withUnnamed } from '../foresight/unnamed.ts'
import { type PageReading, readingOf } from '../session/PageReading.ts'

/** What the user reads about pressing the element e1 of an outline. */
export function read(
  page: string | PageReading,
  { isPurchase = false, isKey = false, ...more }: Partial<AskedStep> = {},
) {
  const reading = typeof page === 'string' ? readingOf(page) : page
  const pressed = reading.elements.get('e1')
  if (!pressed) throw new Error('There is no e1.')
  const details = withUnnamed(describeStep({ pressed, isPurchase, isKey, ...more }, reading), 'input')
  return details.map(({ label, value }) => `${label}: ${value}`)
}
