import { expect, test } from 'vitest'
import { textOf } from './diskFile.ts'
import { pieceOf, withPiece } from './textPiece.ts'

test.each([
  ['one\ntwo\nthree', 'one\n2\nthree', '2'],
  ['one\none\none', 'one\none', ''],
  ['one\none', 'one\none\none', '\none'],
  ['one', '', ''],
  ['', 'one\n', 'one\n'],
  ['one\ntwo', 'one\ntwo', ''],
])('from %j to %j only %j is kept', (earlier, text, piece) => {
  const kept = pieceOf(textOf(earlier), textOf(text))
  expect(kept.text).toBe(piece)
  expect(withPiece(textOf(earlier), kept).toString()).toBe(text)
})
