import { labelOf, plainNameOf } from '../consequence/fields.ts'
import { isSaving, savesEntries } from '../consequence/isSaving.ts'
import { CLOSES, DECLINES, LEAVES } from '../consequence/words/index.ts'
import type { SnapshotElement } from './ariaSnapshot.ts'
import type { Opening } from './Opening.ts'
import { rowAround } from './rows.ts'
import { isDialog, partsAround } from './surroundings.ts'

/** Whether a press gives up what stands around it: "Cancel", "No", or "Close" beside "Save". */
export function callsOff(element: SnapshotElement, opening: Opening | undefined): boolean {
  const name = plainNameOf(element)
  if (LEAVES(name) || DECLINES(name)) return true
  if (isSaving(name)) return false
  // "Discard", where "Close" asked about that.
  if (opening?.press.leaves && isDialog(opening.part)) return true
  const closes = (CLOSES(name) || CROSS.test(labelOf(element))) && !rowAround(element)
  const saves = (each: SnapshotElement) => savesEntries(plainNameOf(each))
  return closes && [...partsAround(element)].some(({ actions }) => actions.some(saves))
}

const CROSS = /^[x×✕✖╳]$/i
