/** One way to shorten the parts of a conversation. */
export interface Way<Part> {
  /** What was said or read last has ways of its own, and makes room when the others can't any more. */
  readonly of: 'earlier' | 'latest'
  /** What goes so is missed, so no more makes room than has to. */
  readonly isDear?: true
  /** Gives the part itself where it can't be shorter in this way. `excess` is how much has to go. */
  readonly shorten: (part: Part, excess: number, room: number) => Part
}

/**
 * Shortens a conversation that has outgrown its room, in one way after the other, from the oldest part on. So many parts
 * make room at once that half of what the newest one leaves is free: then that is rarely needed, and in between the
 * conversation begins the same, and the model's service finds it in its cache.
 */
export function makeRoom<Part>(
  parts: Part[],
  room: number,
  sizeOf: (part: Part) => number,
  ways: readonly Way<Part>[],
): void {
  let size = parts.reduce((sum, part) => sum + sizeOf(part), 0)
  const newest = parts.slice(-1).reduce((sum, part) => sum + sizeOf(part), 0)
  const earlier = newest + Math.max(0, room - newest) / 2
  for (const { of, isDear, shorten } of ways) {
    if (size <= room) return
    const aim = of === 'latest' || isDear ? room : earlier
    for (const [index, part] of parts.entries()) {
      if (size <= aim) break
      if ((index === parts.length - 1) !== (of === 'latest')) continue
      const short = shorten(part, size - aim, room)
      const saved = sizeOf(part) - sizeOf(short)
      if (saved <= 0) continue
      parts[index] = short
      size -= saved
    }
  }
}
