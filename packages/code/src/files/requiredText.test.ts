import { expect, it } from 'vitest'
import { requiredText } from './requiredText.ts'

it.each([
  ['need.e +her', 'need'],
  ['colou?rs', 'colo'],
  ['^import (type )?\\w+ from$', 'import '],
  ['(foo|bar)+baz{2,3}', 'ba'],
  ['x{2}y', 'y'],
  ['a+?bc', 'bc'],
  ['a{}{1}bc', 'bc'],
  ['one|another', ''],
  ['[a-z|]{3}ok', 'ok'],
  ['\\u0041bcd', ''],
  ['\\12(a(b)?c)*', ''],
  ['\\(value\\)', 'value'],
])('%s always contains "%s"', (source, text) => {
  expect(requiredText(source)).toBe(text)
})
