import { takesText } from '../consequence/fields.ts'
import type { Press } from './Opening.ts'
import { focusIn, type PageReading } from './PageReading.ts'

/** What stands in the field that the last press, such as the Escape key or a link, leaves as it was when it came. */
export function leftAsItWas(presses: readonly Press[], isHarmless: boolean): string | undefined {
  const press = presses.at(-1)
  const { element, key = '' } = press ?? {}
  const isLeaving = element ? isHarmless || LEFT_FOR.test(element.role) : LEAVING.test(key)
  const field = isLeaving && press ? focusIn(press.reading) : undefined
  if (!field || !takesText(field) || field.ref === element?.ref) return undefined
  const first = presses.find(({ reading }) => reading.elements.has(field.ref))
  return first?.reading.elements.get(field.ref)?.text === field.text ? field.text : undefined
}

const LEAVING = /^(?:esc(?:ape)?|tab)$/i

/** Whoever presses a button may have what stands in a field done, and not only leave it. */
const LEFT_FOR = /^(?:link|cell|gridcell)$/

/** Whether the step before a reading wrote in a field that is gone, and no other text has the focus. */
export function hasTakenEntry(presses: readonly Press[], reading: PageReading): boolean {
  const { element, step } = presses.findLast(each => each.reading !== reading) ?? {}
  const focused = focusIn(reading)
  return (
    element !== undefined &&
    takesText(element) &&
    step?.tool !== 'browser_press_key' &&
    !reading.elements.has(element.ref) &&
    !(focused && takesText(focused))
  )
}
