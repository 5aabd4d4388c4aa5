import { expect, test } from 'vitest'
import { createCodec } from './codec.ts'

const { encode, decode } = createCodec()

test.each([
  { value: [undefined, 1, undefined] },
  { value: { a: undefined, b: [Number.NaN, Infinity, -Infinity, -0, 0, null] } },
  { value: undefined },
  { value: ['\0', '\0\0a', '\u00001', 'plain \ud800', { '\u00000': '\u00000' }] },
])('$value arrives as it was sent', ({ value }) => {
  expect(decode(encode(value))).toStrictEqual(value)
})

test('a member named "__proto__" stays a member', () => {
  const sent = JSON.parse('{ "a": { "__proto__": [null] } }')
  sent.a.b = Number.NaN
  const arrived = decode(encode({ ...sent, c: undefined }))
  expect(arrived).toHaveProperty('a')
  expect(Object.keys((arrived as typeof sent).a)).toEqual(['__proto__', 'b'])
})

test('a function is refused instead of vanishing', () => {
  expect(() => encode([() => 1])).toThrow('Only plain data')
})
