import { expect, test } from 'vitest'
import { parseAmount } from './amount.ts'

test.each([
  ['2,5', 2.5],
  [' 7 ', 7],
  ['1e1', 10],
  ['0.0501', 0.05],
  ['0.049', null],
  ['2000000.004', null],
  ['99.9999', 100],
  ['1,000', 1000],
  ['1.000', 1000],
  ['1 000,50', 1000.5],
  ['1,000,000.5', 1_000_000.5],
  ['1,000.500', null],
  ['', null],
  ['abc', null],
  ['1,00.50', null],
  ['0x10', null],
  ['Infinity', null],
])('"%s" is read as %s', (text, amount) => {
  expect(parseAmount(text, 0.05, 2_000_000)).toBe(amount)
})
