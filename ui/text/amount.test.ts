import { expect, test } from 'vitest'
import { parseAmount } from './amount.ts'

test.each([
  ['2,5', 2.5],
  [' 7 ', 7],
  ['1e1', 10],
  ['0.0501', 0.05],
  ['0.049', null],
  ['100.004', null],
  ['99.999', 100],
  ['', null],
  ['abc', null],
  ['1,000.50', null],
  ['0x10', null],
  ['Infinity', null],
])('"%s" is read as %s', (text, amount) => {
  expect(parseAmount(text, 0.05, 100)).toBe(amount)
})
