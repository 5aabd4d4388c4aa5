import { labelOf } from '../consequence/fields.ts'
import { isAction, type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'

/** As far as a toolbar reaches around one of its buttons. */
const MAX_LEVELS = 3

/**
 * The time that a page shows things of, chosen by one or two buttons beside a pressed one: "August, 2026 to January, 2027", or
 * "Nov 2026 – Jan 2027".
 */
export function spanBeside(pressed: SnapshotElement): string {
  const around = elementsAround(pressed).slice(0, MAX_LEVELS)
  const near = around.flatMap(each => [each, ...elementsIn(each)])
  const whole = near.find(each => isAction(each) && SPAN.test(labelOf(each)))
  if (whole) return labelOf(whole)
  for (const { content } of near) {
    const [from, between = '', until, ...more] = content
    if (more.length > 0 || !isDate(from) || !isDate(until)) continue
    const word = typeof between === 'string' ? between : shownText(between)
    return [labelOf(from), word, labelOf(until)].join(' ')
  }
  return ''
}

const SPAN = /^.{0,20}(?<!\d)\d{4}\s*[–—-]\s*\D*(?:\d{1,2}\D+)?\d{4}$/

/** "January, 2027", and neither the number of a list's page nor a row with a date. */
function isDate(part: string | SnapshotElement | undefined): part is SnapshotElement {
  return typeof part === 'object' && isAction(part) && /^.{0,20}(?<!\d)\d{4}$/.test(labelOf(part))
}
