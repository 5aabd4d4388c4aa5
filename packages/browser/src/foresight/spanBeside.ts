import { labelOf } from '../consequence/fields.ts'
import { isAction, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'

/** As far as a toolbar reaches around one of its buttons. */
const MAX_LEVELS = 3

/** The time that a page shows things of, chosen by two buttons beside a pressed one: "August, 2026 to January, 2027". */
export function spanBeside(pressed: SnapshotElement): string {
  const around = elementsAround(pressed).slice(0, MAX_LEVELS)
  for (const { content } of around.flatMap(each => [each, ...elementsIn(each)])) {
    const [from, between = '', until, ...more] = content
    if (more.length > 0 || !isDate(from) || !isDate(until)) continue
    const word = typeof between === 'string' ? between : shownText(between)
    return [labelOf(from), word, labelOf(until)].join(' ')
  }
  return ''
}

/** "January, 2027", and not the number of a list's page. */
function isDate(part: string | SnapshotElement | undefined): part is SnapshotElement {
  return typeof part === 'object' && isAction(part) && /(?<!\d)\d{4}(?!\d)/.test(labelOf(part))
}
