import { type ConsequenceVerdict, HARMLESS } from './verdict.ts'

const SUBMITTING = ['enter', 'numpadenter', 'return', 'space', 'spacebar', '\n', '\r', ' ']
const MODIFIER = ['shift', 'control', 'alt', 'meta', 'controlormeta']
const NAVIGATION_KEY = [
  'arrowup',
  'arrowdown',
  'arrowleft',
  'arrowright',
  'tab',
  'escape',
  'esc',
  'home',
  'end',
  'pageup',
  'pagedown',
  'backspace',
  'insert',
  ...MODIFIER,
]
/** To select all, copy, cut, paste, undo and redo. */
const EDITING_SHORTCUT = ['a', 'c', 'x', 'v', 'z', 'y']

/** What a key, or a combination such as "Control+a", is likely to cause. */
export function classifyKey(combination: string): ConsequenceVerdict {
  const endsInPlus = combination.length > 1 && combination.endsWith('+')
  const parts = (endsInPlus ? combination.slice(0, -1) : combination).toLowerCase().split('+')
  const key = endsInPlus ? '+' : (parts.pop() ?? '')
  if (SUBMITTING.includes(key)) {
    return {
      cls: 'communicate',
      reason: 'it can submit a form, send a message or press the focused button',
    }
  }
  if (key === 'delete') return { cls: 'delete', reason: 'it can delete the selected item' }
  if (NAVIGATION_KEY.includes(key) && parts.every(part => MODIFIER.includes(part))) return HARMLESS
  const [only = '', ...more] = parts
  const isEditing = EDITING_SHORTCUT.includes(key) && more.length === 0
  if (isEditing && ['control', 'meta', 'controlormeta'].includes(only)) return HARMLESS
  return {
    cls: 'communicate',
    reason: 'a key can be a shortcut on the page, for example to archive, delete or send',
  }
}
