import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import { rowAround } from '../session/rows.ts'
import { elementsAround, elementsIn, isDialog, partsAround, questionAround } from '../session/surroundings.ts'
import { isSearchField, isTicked, labelOf } from './fields.ts'
import { normalizeLabel, stemsOf, withoutSigns } from './phrases.ts'
import { APPLY, GOES_ON } from './words/index.ts'

/**
 * Whether "Cancel" leaves a dialog, a form or a question. In a list of bookings, or beside an order, it calls off what it
 * stands beside, and where a page shows a state "Cancelled" that nobody can choose, it leads there.
 */
export function leavesSomething(button: SnapshotElement, name: string): boolean {
  const around = [...elementsAround(button)]
  if (around.some(isDialog)) return true
  if (questionAround(button)) return true
  const page = around.at(-1)
  if (page && [...elementsIn(page)].some(each => each !== button && isStateOf(each, name))) return false
  const row = rowAround(button)
  // A row is ticked for what is done to several.
  const isForm = (field: SnapshotElement) => !isSearchField(field) && !(row && isTicked(field))
  for (const { element, fields, actions } of partsAround(button)) {
    if (fields.some(isForm)) return true
    if (actions.some(action => isEnd(withoutSigns(normalizeLabel(labelOf(action)))))) return true
    if (element === row) return false
  }
  return false
}

/** "OK", "Apply" */
function isEnd(name: string): boolean {
  return APPLY(name) || GOES_ON(name)
}

function isStateOf(element: SnapshotElement, name: string): boolean {
  if (!element.flags.includes('disabled')) return false
  const states = [element, ...elementsIn(element)].map(each => ` ${normalizeLabel(labelOf(each))}`)
  return stemsOf(name).some(stem => states.some(state => state.startsWith(stem) && state !== ` ${name}`))
}
