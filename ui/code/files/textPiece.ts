import type { Text } from '@codemirror/state'
import { textOf } from './diskFile.ts'

/** What stands in a text in place of a part of an earlier one. Little has to be kept where little has changed. */
export interface TextPiece {
  /** How much of both is the same at their beginning and at their end. */
  readonly start: number
  readonly end: number
  readonly text: string
}

export function pieceOf(earlier: Text, text: Text): TextPiece {
  const start = sameLines(earlier, text, 1)
  const end = Math.min(sameLines(earlier, text, -1), Math.min(earlier.length, text.length) - start)
  return { start, end, text: text.sliceString(start, text.length - end) }
}

export function withPiece(earlier: Text, { start, end, text }: TextPiece): Text {
  const from = Math.min(start, earlier.length)
  return earlier.replace(from, Math.max(from, earlier.length - end), textOf(text))
}

/** The length of the whole lines that two texts share, from the beginning or from the end. */
function sameLines(one: Text, other: Text, direction: 1 | -1): number {
  const [a, b] = [one.iter(direction), other.iter(direction)]
  let length = 0
  while (!a.next().done && !b.next().done && a.value === b.value) length += a.value.length
  return length
}
