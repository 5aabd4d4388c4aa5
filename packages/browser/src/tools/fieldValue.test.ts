import { expect, it } from 'vitest'
import { asFieldTakes } from './fieldValue.ts'

it.each([
  ['number', '12,50', '12.50'],
  ['number', '-1.234,5', '-1234.5'],
  ['number', '1,234.5', '1234.5'],
  ['number', '1 234 567', '1234567'],
  ['number', '0,125', '0.125'],
  ['number', '1e3', '1e3'],
  ['number', '1,000', undefined],
  ['number', '1.000', undefined],
  ['number', '0.500', '0.500'],
  ['number', '1.255', '1.255'],
  ['number', 'twelve', undefined],
  ['date', '05/06/2027', undefined],
  ['date', '31/01/2027', '2027-01-31'],
  ['time', '2.30 pm', '14:30'],
])('a %s field takes %s as %s', (kind, text, value) => {
  const taken = asFieldTakes(['digits', kind], text)
  expect(taken.ok ? taken.value : undefined).toBe(value)
})
