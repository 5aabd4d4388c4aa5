import { partsAround } from '../session/partsAround.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'
import { consequenceOfLabel } from './classifyActivation.ts'
import { decidedAtOnce, isSentByButton } from './decidedAtOnce.ts'
import { isEditable, isSearchField, labelOf } from './fields.ts'
import { type ConsequenceVerdict, HARMLESS, mostSevere, OPEN, UNKNOWN } from './verdict.ts'

/** Some lists act as soon as something is chosen in them. */
export function classifyChoice(
  element: SnapshotElement | undefined,
  values: readonly string[],
): ConsequenceVerdict {
  if (!element) return UNKNOWN
  const options = optionsOf(element)
  // An option can also be chosen by a value that only the page's code shows.
  const isShown = (value: string) => options.length === 0 || options.includes(value.trim())
  return verdictOn(element, values.every(isShown) ? values : [...values, ...options])
}

/** What choosing one option or another may cause. */
export function classifyAnyChoice(element: SnapshotElement): ConsequenceVerdict {
  const options = optionsOf(element)
  return options.length > 0 ? verdictOn(element, options) : HARMLESS
}

/** Nobody buys by choosing "Pay by card", and "Send only" does nothing before the form around it is saved. */
function verdictOn(element: SnapshotElement, labels: readonly string[]): ConsequenceVerdict {
  const announced = labels.flatMap(consequenceOfLabel).filter(({ cls }) => cls !== 'purchase')
  const isSaved = isInForm(element) && isSentByButton(element)
  return mostSevere([
    ...(isSaved && announced.length > 0 ? [OPEN] : announced),
    ...decidedAtOnce(element, labels),
  ])
}

function optionsOf(element: SnapshotElement): readonly string[] {
  return elementsIn(element)
    .filter(({ role }) => role === 'option')
    .map(labelOf)
}

/** Whether something is written beside a list, or it stands in a dialog. Alone beside a button, it may be what is done to a row. */
function isInForm(element: SnapshotElement): boolean {
  const [form] = partsAround(element)
  return (
    elementsAround(element).some(isDialog) ||
    form?.fields.some(field => isEditable(field) && !isSearchField(field)) === true
  )
}
