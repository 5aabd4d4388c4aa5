import type { ToolContext } from './contract.ts'
import { DEFAULT_RESULT_MAX_CHARS } from './resultText.ts'

/** A longer result would lose its middle. This much is kept for the line that says how to go on. */
const ROOM_FOR_NOTE = 200

/**
 * How many characters one result shows of a text that has so many left. A long one comes in pieces of half of what the
 * task's model takes in at once, however much that has read before.
 */
export function longestPiece({ room }: Pick<ToolContext, 'room'>, left: number): number {
  const all = room?.() ?? Number.POSITIVE_INFINITY
  const once = (all * 3) / 4
  const most = left <= once ? once : all / 2
  return Math.floor(Math.min(DEFAULT_RESULT_MAX_CHARS - ROOM_FOR_NOTE, most))
}
