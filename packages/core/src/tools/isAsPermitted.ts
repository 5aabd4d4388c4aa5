import type { Lasting } from '../types/action.ts'

/** Whether an action still leads to what it led to when the user allowed it for every run. */
export function isAsPermitted(permitted: Lasting, now: Lasting | undefined): boolean {
  return now !== undefined && permitted.version === now.version && permitted.program === now.program
}
