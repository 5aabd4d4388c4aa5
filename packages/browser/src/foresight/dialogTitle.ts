import { labelOf } from '../consequence/fields.ts'
import { isSaidBy } from '../session/rowText.ts'
import { type SnapshotElement, shownText } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from '../session/surroundings.ts'
import { isCutName, nameWithoutIcons, saysOnlyRole } from './nameWithoutIcons.ts'

/** Empty where an element stands in no dialog, or the dialog has no name. */
export function dialogTitle(element: SnapshotElement): string {
  const dialog = elementsAround(element).find(isDialog)
  const heading = dialog && elementsIn(dialog).find(({ role, name }) => role === 'heading' && name !== '')
  // "Modal dialog" is for those who can't see it.
  const isShown =
    !dialog ||
    (isSaidBy(shownText(dialog, 2_000), dialog.name) && !isCutName(dialog) && !isNameOfTabs(dialog))
  const named =
    isShown && dialog?.name
      ? dialog
      : (heading ?? (dialog && (isCutName(dialog) || isNameOfTabs(dialog)) ? undefined : dialog))
  return named?.name && !saysOnlyRole(named) ? nameWithoutIcons(named) : ''
}

/** Many a dialog has its tabs where others have a title. */
function isNameOfTabs(dialog: SnapshotElement): boolean {
  const tabs = elementsIn(dialog).filter(({ role }) => role === 'tab')
  return tabs.length > 0 && tabs.map(labelOf).join(' ') === dialog.name
}
