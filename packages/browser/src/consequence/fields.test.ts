import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { isSearchField } from './fields.ts'

it.each([
  ['Search orders', true],
  ['SQL query', true],
  ['Bookmark this query:', false],
  ['Save search as', false],
])('takes "%s" for a field that only searches: %s', (name, isSo) => {
  const field = readingOf(`- textbox "${name}" [ref=e1]`).elements.get('e1')
  expect(field && isSearchField(field)).toBe(isSo)
})
