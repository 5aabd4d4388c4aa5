import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { isOnlyHere } from './keptHere.ts'

it.each([
  ['Buy two lamps', 'buy two lamps', true],
  // What a page keeps of how it was left.
  ['web.0', 'web 0', false],
  ['Rooms', 'rooms', false],
])('of a page that says “%s”, the browser alone has what matters: %s %s', (text, piece, isOnly) => {
  const page = readingOf(`- main:\n  - generic: ${text}\n  - button "Go" [ref=e1]`, {
    ...NO_FACTS,
    kept: new Set([piece]),
  })
  const pressed = page.elements.get('e1')
  expect(pressed && isOnlyHere(pressed, page)).toBe(isOnly)
})

it('takes the draft that a page keeps of what is being written for nothing that could be lost', () => {
  const page = readingOf(
    `- main:
  - generic:
    - textbox [ref=e2] [code]
    - generic: select name from members
  - button "Go" [ref=e1]`,
    { ...NO_FACTS, kept: new Set(['select name from members']) },
  )
  const pressed = page.elements.get('e1')
  expect(pressed && isOnlyHere(pressed, page)).toBe(false)
})
