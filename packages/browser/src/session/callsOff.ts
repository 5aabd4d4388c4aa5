import { isSearchField, labelOf, plainNameOf, takesText } from '../consequence/fields.ts'
import { isSaving, savesEntries } from '../consequence/isSaving.ts'
import { CLOSES, DECLINES, LEAVES } from '../consequence/words/index.ts'
import type { Opening } from './Opening.ts'
import { partsAround } from './partsAround.ts'
import { rowAround } from './rows.ts'
import { isAction, type SnapshotElement } from './SnapshotElement.ts'
import { elementsAround, elementsIn, isDialog } from './surroundings.ts'

/** Whether a press gives up what stands around it: "Cancel", "No", or "Close" beside "Save". */
export function callsOff(element: SnapshotElement, opening: Opening | undefined): boolean {
  if (isWayOut(element)) return true
  const name = plainNameOf(element)
  if (isSaving(name)) return false
  // "Discard", where "Close" asked about that.
  if (opening?.press.leaves && isDialog(opening.part)) return true
  const closes = (CLOSES(name) || CROSS.test(labelOf(element))) && !rowAround(element)
  return closes && ([...partsAround(element)].some(({ actions }) => actions.some(saves)) || isAlone(element))
}

function saves(element: SnapshotElement): boolean {
  return savesEntries(plainNameOf(element))
}

/** Whether a dialog lies over a page that has nothing to send by itself, so that its settings count at once or not at all. */
function isAlone(element: SnapshotElement): boolean {
  const around = elementsAround(element)
  const dialog = around.find(isDialog)
  const page = around.at(-1)
  if (!dialog || !page) return false
  const inside = new Set(elementsIn(dialog))
  const goesOut = (each: SnapshotElement) =>
    isAction(each) ? saves(each) : takesText(each) && !isSearchField(each)
  return !elementsIn(page).some(each => !inside.has(each) && goesOut(each))
}

/** "Cancel" or "No, take me back". */
export function isWayOut(element: SnapshotElement): boolean {
  const name = plainNameOf(element)
  return LEAVES(name) || DECLINES(name)
}

const CROSS = /^[x×✕✖╳]$/i
