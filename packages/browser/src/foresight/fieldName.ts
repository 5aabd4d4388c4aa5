import { withoutDrawnSigns } from '../consequence/drawnWords.ts'
import { isEditable, saysEmpty } from '../consequence/fields.ts'
import { FIELD_ROLES, type SnapshotElement, withoutIcons } from '../session/ariaSnapshot.ts'
import { elementsAround, elementsIn } from '../session/surroundings.ts'

export const MAX_LABEL = 80

export function nameOf(element: SnapshotElement): string {
  if (isEditable(element) && saysEmpty(element)) return ''
  const name = withoutMark(withoutDrawnSigns(withoutIcons(withoutHelp(element))))
  // A list that a page draws itself may be called by what is chosen there, too: "Who can delete Anyone".
  const isCalledSo = element.role === 'combobox' && element.text !== '' && name.endsWith(` ${element.text}`)
  return isCalledSo ? withoutMark(name.slice(0, -element.text.length)) : name
}

/** Of a long table of fields, the first tell that there are others. */
const MAX_NEAR = 200

/** Many a label holds a picture that leads to an explanation: "Collation Documentation". */
function withoutHelp(field: SnapshotElement): string {
  const { name } = field
  const isOther = (each: SnapshotElement) => each !== field && FIELD_ROLES.has(each.role)
  if (!FIELD_ROLES.has(field.role) || !name.includes(' ')) return name
  for (const around of elementsAround(field)) {
    for (const each of elementsIn(around, MAX_NEAR)) {
      if (isOther(each)) return name
      if (isHelp(each) && name.endsWith(` ${each.name}`)) return name.slice(0, -each.name.length).trim()
    }
  }
  return name
}

/** Whether a picture only leads to an explanation of the name that it stands in. */
export function isHelp({ role, parent }: SnapshotElement): boolean {
  return role === 'img' && parent?.role === 'link' && parent.content.length === 1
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
