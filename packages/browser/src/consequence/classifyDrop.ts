import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { enclosingAction } from '../session/surroundings.ts'
import { isShortLabel } from './classifyActivation.ts'
import { labelOf } from './fields.ts'
import { normalizeLabel } from './phrases.ts'
import { type ConsequenceVerdict, firstIn, HARMLESS, mostSevere, OPEN, UNKNOWN } from './verdict.ts'
import { BUTTON_VOCABULARY } from './words/index.ts'

/** What dragging one element onto another is likely to cause. A link opens when it is clicked, but takes what is dropped. */
export function classifyDrop(
  start: SnapshotElement | undefined,
  end: SnapshotElement | undefined,
): ConsequenceVerdict {
  if (!start || !end) return UNKNOWN
  if (start.role === 'slider') return HARMLESS
  const places = [end, enclosingAction(end)]
    .flatMap(place => (place ? labelOf(place) : []))
    .filter(isShortLabel)
  return mostSevere([OPEN, ...places.flatMap(place => firstIn(BUTTON_VOCABULARY, normalizeLabel(place)))])
}
