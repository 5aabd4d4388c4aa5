import type { Lasting } from '../types/action.ts'

/** Whether an action still leads to what it led to when the user allowed it. */
export function isAsPermitted(permitted: Lasting, now: Lasting | undefined): boolean {
  return (
    now !== undefined &&
    permitted.version === now.version &&
    permitted.program === now.program &&
    // Earlier versions didn't keep it.
    (permitted.starts === undefined || permitted.starts === now.starts) &&
    permitted.isUnclear === now.isUnclear &&
    writtenSince(permitted, now).length === 0
  )
}

/** What agents have written since where the action may look. */
export function writtenSince(permitted: Lasting, { written = {} }: Lasting): readonly string[] {
  const known =
    Object.values(permitted.written ?? {})
      .sort()
      .at(-1) ?? ''
  return Object.keys(written).filter(place => (written[place] ?? '') > known)
}
