import { isHarmlessName } from '../consequence/isHarmlessName.ts'
import { MAX_LABEL } from './fieldName.ts'

/** A name, a date or a sum that something else took the place of, such as an entry. */
export function insteadOf(before: string, now: string): string {
  const isShort = before.length <= MAX_LABEL && !before.includes('\n')
  // "0.00" stands in the empty field of a sum.
  const isEmpty = /^−?(?:0[.,]0+)?$/.test(before)
  return isShort && !isEmpty && before !== now ? ` (instead of ${before})` : ''
}

/** What a card says of a field whose text was taken out. */
export const EMPTIED = 'empty'

/** "Select a category" or "Choose…", and not "Open", which may be the state of something. */
export function isInvitation(chosen: string): boolean {
  return (
    NO_CHOICE.test(chosen) ||
    /(?:…|\.{3}|\p{Pd}{2})$/u.test(chosen) ||
    (chosen.includes(' ') && isHarmlessName(chosen))
  )
}

/** "---", as a list shows of which nothing is chosen yet. */
export const NO_CHOICE = /^[\s\p{Pd}]+$/u
