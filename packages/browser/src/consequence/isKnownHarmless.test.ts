import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { isKnownHarmless } from './isKnownHarmless.ts'

it.each([
  ['- button "Cancel" [ref=e1]', true],
  // It may copy a whole table.
  ['- button "Copy" [ref=e1]', false],
  ['- button "Tabelle kopieren" [ref=e1]', false],
  ['- button "リンクをコピー" [ref=e1]', false],
  ['- button "Sprache ändern" [ref=e1]', false],
  ['- button "Write" [ref=e1]', false],
  ['- button [ref=e1]', false],
  ['- toolbar:\n  - button "Undo" [ref=e1]', false],
])('of %s, it is known to be harmless: %s', (outline, isKnown) => {
  expect(isKnownHarmless(readingOf(outline).elements.get('e1'))).toBe(isKnown)
})
