import { isFilterField, isSearchField, takesText } from '../consequence/fields.ts'
import { isAddress } from '../consequence/linkAddress.ts'
import { makesNew } from '../consequence/makesNew.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'
import { elementsAround, elementsIn, pageAround } from '../session/surroundings.ts'
import { isTool } from './controls.ts'
import { isHidden } from './fieldContent.ts'
import { isOfSameForm } from './formAround.ts'
import { listOf, type Scene } from './Scene.ts'

/**
 * What is disabled isn't sent, such as the number of a list's page. A link sends nothing that stands in fields, nor does "Create new
 * scene" above those of another one.
 */
export function fieldsSentBy(asked: Scene['asked']): (field: SnapshotElement) => boolean {
  const { pressed, isKey, opensMenu, entries = [] } = asked
  const { url } = pressed
  const list = listOf(asked)
  const around = new Set(elementsAround(pressed))
  const isApart = makesNew(pressed) && entries.length === 0 && isAboveFilled(pressed)
  if (opensMenu || isApart || (url !== null && isAddress(url))) return () => false
  return field =>
    !isHidden(field) &&
    !isTool(field) &&
    !field.flags.includes('disabled') &&
    (isKey || field !== pressed) &&
    field.ref !== list?.ref &&
    (pressed.role !== 'option' || !around.has(field)) &&
    (!(isSearchField(field) || isFilterField(field)) || isBesideText(field))
}

function isAboveFilled(pressed: SnapshotElement): boolean {
  const all = elementsIn(pageAround(pressed))
  const isFilled = (each: SnapshotElement) => takesText(each) && !isSearchField(each) && each.text !== ''
  return all.slice(all.indexOf(pressed) + 1).some(isFilled)
}

/** "Find" beside "Replace with" looks for nothing by itself. */
function isBesideText(field: SnapshotElement): boolean {
  const isText = (each: SnapshotElement) =>
    each.role === 'textbox' && !isSearchField(each) && isOfSameForm(each, field)
  const [, whole] = elementsAround(field)
  return field.role === 'textbox' && whole !== undefined && elementsIn(whole).some(isText)
}
