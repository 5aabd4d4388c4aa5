import type { ApprovalDetail } from '@velmora/core/types'
import { EARLIER, isAmong } from '../foresight/earlierEntries.ts'
import { labelOfBox } from '../foresight/fieldContent.ts'
import { isOfBoxes } from '../foresight/sentBoxes.ts'
import type { SnapshotElement } from '../session/ariaSnapshot.ts'
import type { KnownEntry } from '../session/Entries.ts'

/** What was entered for the very thing that a question is about, and not only before it. Without one, all was. */
export function isToldBy(details: readonly ApprovalDetail[] | undefined): (entry: KnownEntry) => boolean {
  const told = details?.filter(({ label }) => label !== EARLIER).map(({ value }) => value)
  return ({ value }) => !told || isAmong(told, value)
}

/** What a question said was ticked or switched. Without one, all was. */
export function isBoxToldBy(
  details: readonly ApprovalDetail[] | undefined,
): (box: SnapshotElement) => boolean {
  const told = details?.filter(isOfBoxes)
  return box => !told || told.some(({ value }) => value.includes(labelOfBox(box)))
}
