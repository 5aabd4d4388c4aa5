import type { KnownEntry } from './Entries.ts'
import type { Press } from './Opening.ts'
import { hasDialog } from './surroundings.ts'

/** Whether all of this was entered since a dialog opened, and so is lost with that, too. */
export function isOnlyInDialog(entries: readonly KnownEntry[], presses: readonly Press[]): boolean {
  const opener = presses.findLastIndex(({ reading }) => !hasDialog(reading))
  const since = new Set(presses.slice(opener + 1).map(({ step }) => step))
  return opener >= 0 && entries.every(({ step }) => step !== undefined && since.has(step))
}
