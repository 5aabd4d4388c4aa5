import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { NO_FACTS } from '../session/pageFacts.ts'
import { isOnlyHere, isOnSite } from './keptHere.ts'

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

it.each([
  // The page keeps the filter that stands above the list.
  ['car', [], ['car'], true],
  ['car', [], [], false],
  ['boat', ['boat'], [], false],
])('lets "Delete" of “%s” be tried only where the site has it', (name, told, named, isThere) => {
  const page = readingOf(
    `- textbox "Id" [ref=e3]: car\n- list:\n  - listitem:\n    - text: ${name}\n    - button "Delete" [ref=e1]\n  - listitem:\n    - text: other\n    - button "Delete" [ref=e2]`,
    { ...NO_FACTS, told: new Set(told), named: new Set(named), kept: new Set(['car', 'boat']) },
  )
  const pressed = page.elements.get('e1')
  expect(pressed && isOnSite(pressed, page, false)).toBe(isThere)
})
