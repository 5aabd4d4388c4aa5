import { labelOf, plainNameOf } from '../consequence/fields.ts'
import { isSaving, savesEntries } from '../consequence/isSaving.ts'
import { CLOSES, DECLINES, LEAVES } from '../consequence/words/index.ts'
import type { SnapshotElement } from './ariaSnapshot.ts'
import type { Opening } from './Opening.ts'
import { rowAround } from './rows.ts'
import { isDialog, partsAround } from './surroundings.ts'

/** Whether a press gives up what stands around it: "Cancel", "No", or "Close" beside "Save". */
export function callsOff(element: SnapshotElement, opening: Opening | undefined): boolean {
  if (isWayOut(element)) return true
  const name = plainNameOf(element)
  if (isSaving(name)) return false
  // "Discard", where "Close" asked about that.
  if (opening?.press.leaves && isDialog(opening.part)) return true
  const closes = (CLOSES(name) || CROSS.test(labelOf(element))) && !rowAround(element)
  const saves = (each: SnapshotElement) => savesEntries(plainNameOf(each))
  return closes && [...partsAround(element)].some(({ actions }) => actions.some(saves))
}

/** "Cancel" or "No, take me back". */
export function isWayOut(element: SnapshotElement): boolean {
  const name = plainNameOf(element)
  return LEAVES(name) || DECLINES(name)
}

const CROSS = /^[x×✕✖╳]$/i
