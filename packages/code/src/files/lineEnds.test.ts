import { expect, it } from 'vitest'
import { withLineEndsOf } from './lineEnds.ts'

it.each([
  ['a new file', '', 'a\r\nb\n', 'a\r\nb\n'],
  ['line feeds', 'a\nb\n', 'a\r\nc\r\n', 'a\nc\n'],
  ['those of Windows', 'a\r\nb', 'a\nc\nd', 'a\r\nc\r\nd'],
  [
    'mixed ones, with a line more',
    'a\r\n\nb\r\n\r\nc\nd',
    'a\n\nnew\nb\n\nc\nd',
    'a\r\n\nnew\r\nb\r\n\r\nc\nd',
  ],
  ['mixed ones, changed in two places', 'a\nb\r\nc\nd\ne\n', 'A\nb\nc\nd\nE\n', 'A\nb\r\nc\nd\nE\n'],
])('keeps %s', (_, present, text, expected) => {
  expect(withLineEndsOf(present, text)).toBe(expected)
})
