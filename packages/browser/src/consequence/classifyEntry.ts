import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import type { PageState } from '../session/BrowserSession.ts'
import { classifyActivation, consequenceOfLabel, isEditable, labelOf } from './classifyActivation.ts'
import { normalizeLabel } from './phrases.ts'
import { type ConsequenceVerdict, HARMLESS, mostSevere, REASONS, UNKNOWN, unknownOr } from './verdict.ts'
import { CREDENTIAL, SEARCH } from './vocabulary.ts'

// What entering something into a page is likely to cause: text, the fields of a form, choices.

const SUBMITS: ConsequenceVerdict = { cls: 'communicate', reason: 'pressing Enter submits it' }
const ENTERS_SECRET: ConsequenceVerdict = { cls: 'credential', reason: REASONS.credential }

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
): ConsequenceVerdict {
  if (!element) return UNKNOWN
  if (isCredentialField(element)) return ENTERS_SECRET
  const pressesEnter = submit || (slowly && /[\r\n]/.test(text))
  if (!isEditable(element)) {
    const pressed = classifyActivation(element, page)
    if (pressed.cls !== 'input') return pressed
    return pressesEnter ? SUBMITS : HARMLESS
  }
  return pressesEnter && !isSearchField(element) ? SUBMITS : HARMLESS
}

export function fieldVerdict(
  element: SnapshotElement | undefined,
  page: PageState,
  { type, value }: FormField,
): ConsequenceVerdict {
  if (!element) return UNKNOWN
  if (type === 'textbox' || type === 'slider') return isCredentialField(element) ? ENTERS_SECRET : HARMLESS
  if (type === 'checkbox' || type === 'radio') return classifyActivation(element, page)
  return type === 'combobox' ? classifyChoice(element, [value]) : HARMLESS
}

export function classifyChoice(
  element: SnapshotElement | undefined,
  values: readonly string[],
): ConsequenceVerdict {
  return unknownOr(element, mostSevere(values.flatMap(consequenceOfLabel)))
}

export function isCredentialField(element: SnapshotElement): boolean {
  return CREDENTIAL(normalizeLabel(labelOf(element)))
}

export function isSearchField(element: SnapshotElement): boolean {
  const { role, name } = element
  if (role === 'searchbox') return true
  // Not by its text, which is what was typed into it.
  return (role === 'textbox' || role === 'combobox') && SEARCH(normalizeLabel(name))
}
