import type { PageState } from '../session/BrowserSession.ts'
import { markedOption } from '../session/markedOption.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { classifyActivation } from './classifyActivation.ts'
import { classifyAnyChoice } from './classifyChoice.ts'
import { isCredentialField, isSearchField, isTicked, takesText } from './fields.ts'
import { type ConsequenceVerdict, ENTERS_SECRET, HARMLESS, OPEN } from './verdict.ts'

const ENTER = ['enter', 'numpadenter', 'return', '\n', '\r']
const SPACE = ['space', 'spacebar', ' ']
const MODIFIER = ['shift', 'control', 'alt', 'meta', 'controlormeta']
/** Take the focus elsewhere, or close something. */
const LEAVING = ['tab', 'escape', 'esc', 'insert', ...MODIFIER]
/** Move about, and in a list choose what they come to. */
const MOVING = ['arrowup', 'arrowdown', 'arrowleft', 'arrowright', 'home', 'end', 'pageup', 'pagedown']
/** To select all and copy, and, in a text only, to cut, paste, undo and redo. */
const SELECTING_SHORTCUT = ['a', 'c']
const EDITING_SHORTCUT = ['x', 'v', 'z', 'y']

const DELETES: ConsequenceVerdict = { cls: 'delete', reason: 'it can delete the selected item' }

/** What a key, or a combination such as "Control+a", is likely to cause where the focus is. */
export function classifyKey(
  combination: string,
  focused?: SnapshotElement,
  page: PageState = { kind: 'blank' },
): ConsequenceVerdict {
  const { key, modifiers } = keysOf(combination)
  const isPlain = modifiers.every(each => each === 'shift')
  const isInText = focused !== undefined && takesText(focused)
  if (ENTER.includes(key) || SPACE.includes(key)) {
    if (!focused || !isPlain) return OPEN
    if (isInText) {
      if (SPACE.includes(key) || isSearchField(focused)) return HARMLESS
      return isTakenAsAgreed(focused, page)
        ? { ...OPEN, mayStay: true }
        : (choiceByKey(focused, page) ?? OPEN)
    }
    return isPressedBy(key, focused) ? classifyActivation(focused, page) : OPEN
  }
  if (key === 'delete' || key === 'backspace') return isInText ? HARMLESS : DELETES
  const isKnown = modifiers.every(modifier => MODIFIER.includes(modifier))
  if (leavesCellBy(combination, page)) return OPEN
  if (LEAVING.includes(key) && isKnown) return HARMLESS
  if (MOVING.includes(key) && isKnown) return focused ? classifyAnyChoice(focused) : HARMLESS
  const [only = '', ...more] = modifiers
  if (['control', 'meta', 'controlormeta'].includes(only) && more.length === 0) {
    if (SELECTING_SHORTCUT.includes(key) || (isInText && EDITING_SHORTCUT.includes(key))) return HARMLESS
  }
  if (!isInText || !isPlain || [...key].length > 1) return OPEN
  return isCredentialField(focused) ? ENTERS_SECRET : HARMLESS
}

/** Whether what a key does depends on where the focus is. */
export function dependsOnFocus(combination: string, page: PageState): boolean {
  return !LEAVING.includes(keysOf(combination).key) || leavesCellBy(combination, page)
}

/** Whether a cell holds what it did before, or what the user has agreed to. */
function isTakenAsAgreed({ ref }: SnapshotElement, page: PageState): boolean {
  return page.kind === 'page' && page.cell?.field.ref === ref && !page.cell.isChanged
}

/** Choosing from the open list of a field is as grave as by a click, unless its cell is saved with that. */
function choiceByKey(focused: SnapshotElement, page: PageState): ConsequenceVerdict | undefined {
  const marked = markedOption(focused, focused.text)
  if (!marked || (page.kind === 'page' && page.cell)) return undefined
  const verdict = classifyActivation(marked, page)
  return verdict === HARMLESS ? { ...OPEN, mayStay: true } : verdict
}

/** Whether a key goes on from a cell that is saved with that. */
function leavesCellBy(combination: string, page: PageState): boolean {
  return keysOf(combination).key === 'tab' && page.kind === 'page' && page.cell?.isChanged === true
}

function keysOf(combination: string) {
  const endsInPlus = combination.length > 1 && combination.endsWith('+')
  const modifiers = (endsInPlus ? combination.slice(0, -1) : combination).toLowerCase().split('+')
  const key = endsInPlus ? '+' : (modifiers.pop() ?? '')
  return { key, modifiers }
}

/** Whether the browser itself clicks an element at a key. On a box to tick, Enter sends the form instead. */
function isPressedBy(key: string, element: SnapshotElement): boolean {
  if (isTicked(element)) return SPACE.includes(key)
  return element.role === 'button' || element.role === 'link'
}
