import type { ToolContext } from './contract.ts'
import { DEFAULT_RESULT_MAX_CHARS } from './resultText.ts'

/** A longer result would lose its middle. This much is kept for the line that says how to go on. */
const ROOM_FOR_NOTE = 200

/**
 * How many characters of a long text one result shows, from which the model reads on: at most half of what it takes in at
 * once, however much it has read before.
 */
export function longestPiece({ room }: Pick<ToolContext, 'room'>): number {
  return (
    Math.floor(Math.min(DEFAULT_RESULT_MAX_CHARS, (room?.() ?? Number.POSITIVE_INFINITY) / 2)) - ROOM_FOR_NOTE
  )
}
