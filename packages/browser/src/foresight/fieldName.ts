import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { isEditable, saysEmpty } from '../consequence/fields.ts'
import { type SnapshotElement, withoutIcons } from '../session/SnapshotElement.ts'

export const MAX_LABEL = 80

export function nameOf(element: SnapshotElement): string {
  // "∞" stands there until something is entered.
  if (isEditable(element) && (saysEmpty(element) || !/[\p{L}\p{N}]/u.test(element.name))) return ''
  const name = withoutMark(withoutDrawnSigns(withoutIcons(element.name)))
  // A list that a page draws itself may be called by what is chosen there, too: "Who can delete Anyone".
  const isCalledSo = element.role === 'combobox' && element.text !== '' && name.endsWith(` ${element.text}`)
  return isCalledSo ? withoutMark(name.slice(0, -element.text.length)) : name
}

/** "Name: *" and "* Name" are called "Name". */
export function withoutMark(label: string): string {
  return label
    .replace(TELLS_KEYS, '')
    .replace(/^\*\s+/, '')
    .replace(/(?<![\s*:：])[\s*:：]+$/, '')
}

/** "Editor content;Press Alt+F1 for Accessibility Options." */
const TELLS_KEYS = /;[^;]*\b(?:alt|ctrl|shift|cmd)\+.*$/i

/** What people call a thing, where a code stands beside that. */
export function plainestOf(names: readonly string[]): string | undefined {
  return names.find(name => !IS_CODE.test(name)) ?? names[0]
}

/** "0_userdata.0.hallway.lamp" */
const IS_CODE = /^\S*[\p{L}\d][._/]\S+$/u
