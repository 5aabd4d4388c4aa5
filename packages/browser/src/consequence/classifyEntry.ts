import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { elementsAround, type PagePart, partsAround } from '../session/surroundings.ts'
import { classifyActivation } from './classifyActivation.ts'
import { classifyChoice } from './classifyChoice.ts'
import { classifyKey } from './classifyKey.ts'
import { isCredentialField, isSearchField, labelOf, takesText } from './fields.ts'
import { isSaving } from './isSaving.ts'
import { normalizeLabel } from './phrases.ts'
import { type ConsequenceVerdict, ENTERS_SECRET, HARMLESS, mostSevere, OPEN, UNKNOWN } from './verdict.ts'
import { LEAVES } from './words/index.ts'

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
  return (pressesEnter && !isSearchField(element)) || isSavedWhenLeft(element) ? OPEN : HARMLESS
}

/** Whether a field holds something that no button beside it would save or leave as it is: a name that is written over. */
function isSavedWhenLeft(field: SnapshotElement): boolean {
  if (!field.text || isSearchField(field) || field.flags.includes('submitted')) return false
  // In a list to choose from, a text only searches.
  if ([field, ...elementsAround(field)].some(({ role }) => role === 'combobox')) return false
  const namesOf = ({ actions }: PagePart) => actions.map(labelOf).filter(Boolean)
  const [names = []] = [...partsAround(field)].map(namesOf).filter(({ length }) => length > 0)
  return !names.map(normalizeLabel).some(name => LEAVES(name) || isSaving(name))
}

export function fieldVerdict(
  element: SnapshotElement | undefined,
  page: PageState,
  { type, value }: FormField,
): ConsequenceVerdict {
  if (!element) return UNKNOWN
  if (type === 'textbox' || type === 'slider') {
    if (isCredentialField(element)) return ENTERS_SECRET
    return isSavedWhenLeft(element) ? OPEN : HARMLESS
  }
  if (type === 'checkbox' || type === 'radio') return classifyActivation(element, page)
  return type === 'combobox' ? classifyChoice(element, [value]) : HARMLESS
}
