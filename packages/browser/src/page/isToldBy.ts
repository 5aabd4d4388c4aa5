import type { ApprovalDetail } from '@velmora/core/types'
import { EARLIER, isAmong } from '../foresight/earlierEntries.ts'
import type { KnownEntry } from '../session/Entries.ts'

/** What was entered for the very thing that a question is about, and not only before it. Without one, all was. */
export function isToldBy(details: readonly ApprovalDetail[] | undefined): (entry: KnownEntry) => boolean {
  const told = details?.filter(({ label }) => label !== EARLIER).map(({ value }) => value)
  return ({ value }) => !told || isAmong(told, value)
}
