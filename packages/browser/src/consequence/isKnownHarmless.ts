import { FIELD_ROLES, type SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround } from '../session/surroundings.ts'
import { isNamedHarmless, labelsOf, pressedWith } from './classifyActivation.ts'

/** Their names say what is chosen, and not what that does: "All" may be who gets to see something. */
const CHOICE_ROLES: ReadonlySet<string> = new Set([
  ...FIELD_ROLES,
  'option',
  'switch',
  'menuitemcheckbox',
  'menuitemradio',
])

/** Whether all that is pressed with an element says of itself that it is harmless. Anything else may do what it likes. */
export function isKnownHarmless(element: SnapshotElement | undefined): boolean {
  return element !== undefined && pressedWith(element).every(saysHarmless)
}

function saysHarmless(element: SnapshotElement): boolean {
  // "Bold" changes what others read, too.
  const isInToolbar = elementsAround(element).some(({ role }) => role === 'toolbar')
  return isNamedHarmless(labelsOf(element)) && !CHOICE_ROLES.has(element.role) && !isInToolbar
}
