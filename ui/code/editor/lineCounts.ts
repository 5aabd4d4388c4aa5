import { Chunk, getChunks, getOriginalDoc } from '@codemirror/merge'
import type { EditorState, Text } from '@codemirror/state'
import { textOf } from '../files/diskFile.ts'
import { DIFF_LIMITS } from './review.ts'

/** How many lines a change brings and takes away. */
export interface LineCounts {
  readonly added: number
  readonly removed: number
}

export function countChanges(before: string, after: string): LineCounts {
  const [old, now] = [textOf(before), textOf(after)]
  return countLines(Chunk.build(old, now, DIFF_LIMITS), old, now)
}

/** Of the changes that are still being looked through. */
export function countReviewed(state: EditorState): LineCounts {
  return countLines(getChunks(state)?.chunks ?? [], getOriginalDoc(state), state.doc)
}

function countLines(chunks: readonly Chunk[], old: Text, now: Text): LineCounts {
  const lines = (text: Text, from: number, end: number) =>
    text.length === 0 || from > end ? 0 : text.lineAt(end).number - text.lineAt(from).number + 1
  let [added, removed] = [0, 0]
  for (const { fromA, endA, fromB, endB, toA, toB } of chunks) {
    if (toA > fromA) removed += lines(old, fromA, endA)
    if (toB > fromB) added += lines(now, fromB, endB)
  }
  return { added, removed }
}
