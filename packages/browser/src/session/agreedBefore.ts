import type { AgreedStep } from '../consequence/asksNoMore.ts'
import { labelOf } from '../consequence/fields.ts'
import { namesCounted } from './MarkedRow.ts'
import { openersOf, type Press } from './Opening.ts'
import type { PageReading } from './PageReading.ts'
import type { SnapshotElement } from './SnapshotElement.ts'

/** What the user agreed to with the press that brought the part of the page which an element stands in, and with no other since. */
export function agreedBefore(
  element: SnapshotElement,
  press: Press | undefined,
  presses: readonly Press[],
): AgreedStep | undefined {
  const since = press ? presses.slice(presses.indexOf(press) + 1) : []
  if (!press?.agreed || !since.every(each => each.element?.ref === element.ref)) return undefined
  const { agreed, marked } = press
  const labels = openersOf(press).flatMap(opener => (opener.element ? labelOf(opener.element) : []))
  const names = labels.flatMap(label => namesCounted(label, marked))
  return { ...agreed, things: [...agreed.things, ...names] }
}

/** Whether a page is that of a link which was pressed, as its address says. */
export function leadsTo({ element, reading }: Press, { address }: PageReading): boolean {
  const led = URL.parse(element?.url ?? '', reading.address)?.href
  const [before, now] = [led, address].map(each => each?.replace(/\/?(?:#.*)?$/s, ''))
  return element?.url != null && before === now
}
