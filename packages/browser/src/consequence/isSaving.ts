import { type Deed, deedsOf } from './commands.ts'
import { normalizeLabel } from './phrases.ts'
import { GOES_ON } from './words/index.ts'

/** Whether a button of this name sends or saves the form that it stands below: "Save changes", "Add" or "OK", and not "Add new". */
export function isSaving(name: string): boolean {
  const words = normalizeLabel(name).split(' ')
  const isDone = ({ asLink }: Deed) => asLink === 'does if told' || (words.length === 1 && asLink === 'adds')
  return GOES_ON(name) || words.flatMap(deedsOf).some(isDone)
}

/** Whether it takes along what was entered there, as "Delete" doesn't. */
export function savesEntries(name: string): boolean {
  return (
    isSaving(name) &&
    !normalizeLabel(name)
      .split(' ')
      .flatMap(deedsOf)
      .some(({ cls }) => cls === 'delete')
  )
}
