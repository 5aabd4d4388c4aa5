import type { Details } from '../foresight/detail.ts'
import { EARLIER, isAmong } from '../foresight/earlierEntries.ts'
import { labelOfBox } from '../foresight/fieldLabel.ts'
import { isOfBoxes } from '../foresight/sentBoxes.ts'
import type { KnownEntry } from '../session/Entries.ts'
import type { SnapshotElement } from '../session/SnapshotElement.ts'

/** What was entered for the very thing that a question is about, and not only before it. Without one, all was. */
export function isToldBy(details: Details | undefined): (entry: KnownEntry) => boolean {
  const told = details?.filter(({ label }) => label !== EARLIER).map(({ value }) => value)
  // What was only switched is in no text that is sent, so whoever has read it has settled it.
  const read = details?.map(({ value }) => value).join('\n') ?? ''
  const isRead = ({ box, isChoice, before, value }: KnownEntry) =>
    box
      ? read.includes(labelOfBox(box))
      : isChoice === true && before !== undefined && read.includes(`“${value}”`)
  return entry => !told || isAmong(told, entry.value) || isRead(entry)
}

/** What a question said was ticked or switched. Without one, all was. */
export function isBoxToldBy(details: Details | undefined): (box: SnapshotElement) => boolean {
  const told = details?.filter(isOfBoxes)
  return box => !told || told.some(({ value }) => value.includes(labelOfBox(box)))
}
