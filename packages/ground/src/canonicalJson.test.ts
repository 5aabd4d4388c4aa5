import { expect, it } from 'vitest'
import { canonicalJson, digestOf } from './canonicalJson.ts'

it('writes equal values as equal text', () => {
  const cases: [unknown, string][] = [
    [{ b: 1, a: 2, '10': 3, '9': 4 }, '{"10":3,"9":4,"a":2,"b":1}'],
    [{ '\uff01': 1, '\u{10000}': 2 }, '{"\u{10000}":2,"\uff01":1}'],
    [{ gone: undefined, call: () => 1, list: [undefined, () => 1, Number.NaN] }, '{"list":[null,null,null]}'],
    [[-0, 1e20, 1e21, 1.5e-7, 0.000001, 12n], '[0,100000000000000000000,1e+21,1.5e-7,0.000001,"12"]'],
    ['"\\\b\u0001\ud800/\u2028é', '"\\"\\\\\\b\\u0001\\ud800/\u2028é"'],
    [{ at: new Date(0) }, '{"at":{}}'],
    [undefined, 'null'],
  ]
  for (const [value, text] of cases) expect(canonicalJson(value)).toBe(text)
})

it('hashes the UTF-8 bytes of that text', () => {
  expect(digestOf('é')).toBe('f2886017e9c7abacf804b54d64787dce2b611c9544ba21f3affdd126a6e50086')
})
