import { expect, test } from 'vitest'
import { proposedText } from './proposedText.ts'

const piece = (old: string, now: string) => `<<<<<<< SEARCH\n${old}\n=======\n${now}\n>>>>>>> REPLACE\n`
const propose = (present: string | null, code: string, more = {}) =>
  proposedText(present, { path: 'a.ts', language: 'ts', code, knowsFile: true, ...more })

test.each([
  ['a new file', null, 'a', 'a\n'],
  ['a file that the model knows', 'a\nb\n', 'c', 'c\n'],
  ['two pieces', 'a\r\nb\r\nc\r\n', piece('a', 'A') + piece('c', 'C\nD'), 'A\nb\nC\nD\n'],
  ['a piece that goes away', 'a\nb\nc', piece('b', ''), 'a\nc'],
  ['whole lines only', 'ab\nb\n', piece('b', 'c'), 'ab\nc\n'],
  ['a new file in pieces', null, piece('', 'a'), 'a\n'],
  [
    'a place where two branches met',
    'a\n<<<<<<< HEAD\nb\n=======\nc\n>>>>>>> main\n',
    piece('<<<<<<< HEAD\nb\n=======\nc\n>>>>>>> main', 'b'),
    'a\nb\n',
  ],
  ['a comment that was there already', '// ... more\na\nb\n', '// ... more\nb\n', '// ... more\nb\n'],
  ['code that begins with dots', 'a\nb\nc\n', 'f(\n  ...rest,\n)\n', 'f(\n  ...rest,\n)\n'],
])('a proposal for %s is applied exactly', (_, present, code, text) => {
  expect(propose(present, code)).toBe(text)
})

test.each([
  ['lines that are not there', 'a\nb\n', piece('c', 'd'), "aren't in a.ts as it is now"],
  ['lines with other blanks', '  a\n', piece('a', 'b'), "aren't in a.ts"],
  ['lines that stand there twice', 'a\na\n', piece('a', 'b'), 'stand 2 times in a.ts'],
  ['no lines', 'a\n\nb\n', piece('', 'c'), "aren't in a.ts"],
  ['a piece without an end', 'a\n', '<<<<<<< SEARCH\na\n=======\nb\n', "isn't whole"],
  ['a good piece beside a bad one', 'a\nb\n', piece('a', 'A') + piece('c', 'C'), "aren't in a.ts"],
  ['a file that says what it left out', 'a\nb\nc\n', 'a\n// ... existing code ...\n', 'holds only parts'],
  ['the same in other words', 'a\nb\nc\n', 'a\n# the rest of the file stays the same\n', 'holds only parts'],
  ['the same without a comment', 'a\nb\nc\n', 'a\n... rest of the code ...\n', 'holds only parts'],
])('a proposal with %s changes nothing', (_, present, code, reason) => {
  expect(() => propose(present, code)).toThrow(reason)
})

test('neither a diff nor what the model has not read takes the place of a file', () => {
  expect(() => propose('a\n', '@@ -1 +1 @@\n-a\n+b\n', { language: 'diff' })).toThrow('holds only parts')
  expect(() => propose('a\n', 'b\n', { knowsFile: false })).toThrow("hasn't seen all of a.ts")
})
