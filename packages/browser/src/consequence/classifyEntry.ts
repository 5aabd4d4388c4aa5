import type { PageState } from '../session/BrowserSession.ts'
import { isSavedByButton } from '../session/openCell.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround } from '../session/surroundings.ts'
import { classifyActivation } from './classifyActivation.ts'
import { classifyChoice } from './classifyChoice.ts'
import { classifyKey } from './classifyKey.ts'
import { isCredentialField, isSearchField, takesText } from './fields.ts'
import { leavesCell } from './leavesCell.ts'
import { type ConsequenceVerdict, ENTERS_SECRET, HARMLESS, mostSevere, OPEN, UNKNOWN } from './verdict.ts'

// What entering something into a page is likely to cause: text, the fields of a form, choices.

export interface TypedText {
  readonly text: string
  readonly submit: boolean
  /** Key by key: a line break in the text is then the Enter key. */
  readonly slowly: boolean
}

export interface FormField {
  readonly ref: string
  readonly type: string
  readonly value: string
}

export function typingVerdict(
  element: SnapshotElement | undefined,
  page: PageState,
  { text, submit, slowly }: TypedText,
  focused?: SnapshotElement,
): ConsequenceVerdict {
  if (!element) return UNKNOWN
  if (isCredentialField(element)) return ENTERS_SECRET
  const pressesEnter = submit || (slowly && /[\r\n]/.test(text))
  if (!takesText(element)) {
    // Keys that the element doesn't take go to whatever has the focus.
    const keys = slowly ? [...text].map(key => classifyKey(key, focused, page)) : []
    const pressed = mostSevere([classifyActivation(element, page), ...keys])
    if (pressed.cls !== 'input') return pressed
    return pressesEnter ? OPEN : HARMLESS
  }
  const mayAct = (pressesEnter && !isSearchField(element)) || isSavedWhenLeft(element, page)
  return mayAct ? OPEN : leavesCell(element, page)
}

/** Whether a field is a cell, or holds something, that no button beside it would save or leave as it is: a name that is written over. */
function isSavedWhenLeft(field: SnapshotElement, page: PageState): boolean {
  const isCell = page.kind === 'page' && page.cell?.field.ref === field.ref
  if (!(field.text || isCell) || isSearchField(field) || field.flags.includes('submitted')) return false
  // In a list to choose from, a text only searches.
  if ([field, ...elementsAround(field)].some(({ role }) => role === 'combobox')) return false
  return !isSavedByButton(field)
}

export function fieldVerdict(
  element: SnapshotElement | undefined,
  page: PageState,
  { type, value }: FormField,
): ConsequenceVerdict {
  if (!element) return UNKNOWN
  if (type === 'textbox' || type === 'slider') {
    if (isCredentialField(element)) return ENTERS_SECRET
    return isSavedWhenLeft(element, page) ? OPEN : leavesCell(element, page)
  }
  if (type === 'checkbox' || type === 'radio') return classifyActivation(element, page)
  return type === 'combobox' ? classifyChoice(element, [value]) : HARMLESS
}
