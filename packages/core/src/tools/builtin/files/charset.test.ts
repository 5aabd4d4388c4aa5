import { expect, it } from 'vitest'
import { charsetOf, decodeText, encodeText } from './charset.ts'

it('keeps every byte of what is no UTF-8', () => {
  const bytes = Buffer.from(Array.from({ length: 256 }, (_, byte) => byte))
  expect(charsetOf(bytes)).toBe('windows-1252')
  expect(encodeText(decodeText(bytes, 'windows-1252'), 'windows-1252')).toEqual(bytes)
})

it('knows UTF-8 also when the last character was cut off', () => {
  const bytes = Buffer.from('Zoë 😀')
  for (let length = 0; length <= bytes.length; length++)
    expect(charsetOf(bytes.subarray(0, length), false)).toBe('utf-8')
  expect(charsetOf(bytes.subarray(0, -1))).toBe('windows-1252')
})
