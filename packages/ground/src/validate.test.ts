import { expect, test } from 'vitest'
import {
  bool,
  entityId,
  InvalidInput,
  int2,
  noArgs,
  num2,
  oneOf,
  optionalStr,
  record2,
  ruleId,
  str,
  strArray,
  whenSent,
} from './validate.ts'

const long = 'x'.repeat(100)

test.each<[sentence: string, check: () => unknown]>([
  ['It must be an object.', () => record2([], 'It')],
  ['It must be an object.', () => record2(new Date(), 'It')],
  ['It has an unexpected field "b".', () => record2({ a: 1, b: 2 }, 'It', ['a'])],
  [`It has an unexpected field "${'x'.repeat(40)}".`, () => record2({ [long]: 1 }, 'It', ['a'])],
  ['It has an unexpected field "__proto__".', () => record2(JSON.parse('{"__proto__": {"a": 1}}'), 'It')],
  ['It has an unexpected field "constructor".', () => record2({ constructor: 1 }, 'It', ['constructor'])],
  ['It must be text.', () => str(1, 'It', { max: 5 })],
  ['It is empty.', () => str('  ', 'It', { max: 5 })],
  ['It must be at least 3 characters.', () => str(' ab ', 'It', { min: 3, max: 5 })],
  ['It is too long (at most 5 characters).', () => str('abcdef', 'It', { max: 5 })],
  ['It contains a null character.', () => str('a\0b', 'It', { max: 5 })],
  ['It is not in the expected format.', () => str('b', 'It', { max: 5, pattern: /a/ })],
  ['It must be a number.', () => num2(Number.NaN, 'It', 0, 1)],
  ['It must be between 0.05 and 28800000.', () => num2(0.04, 'It', 0.05, 28_800_000)],
  ['It must be a whole number.', () => int2(1.5, 'It', 0, 3)],
  ['It must be true or false.', () => bool('true', 'It')],
  ['It must be one of: a, b.', () => oneOf('c', 'It', ['a', 'b'])],
  ['It must be a list.', () => strArray('a', 'It', 2, 5)],
  ['It has too many items (at most 2).', () => strArray(['a', ' ', ''], 'It', 2, 5)],
  ['It item 2 must be text.', () => strArray(['a', 2], 'It', 2, 5)],
  ['It is not a valid id.', () => entityId('task_1', 'It')],
  ['Rule id is not valid.', () => ruleId('a b')],
  ['This request takes no arguments.', () => noArgs([undefined, null])],
])('%s', (sentence, check) => {
  expect(check).toThrow(new InvalidInput(sentence))
})

test('good values come back clean', () => {
  expect(str(' hello ', 'It', { max: 5 })).toBe('hello')
  expect(str(' a', 'It', { max: 5, trim: false })).toBe(' a')
  expect(str('  ', 'It', { min: 0, max: 5 })).toBe('')
  expect(optionalStr('  ', 'It', { max: 5 })).toBeUndefined()
  expect(strArray(['a', ' ', ' b '], 'It', 3, 5)).toEqual(['a', 'b'])
  expect(entityId('task_0123456789abcdef', 'It')).toBe('task_0123456789abcdef')
  expect(() => noArgs([undefined])).not.toThrow()
})

test('fields are checked in the order of their table, and only those that were sent', () => {
  const checks = { first: (v: unknown) => bool(v, 'First'), second: (v: unknown) => bool(v, 'Second') }
  expect(whenSent<{ first: boolean; second: boolean }>({ second: true }, checks)).toEqual({ second: true })
  expect(() => whenSent<{ first: boolean; second: boolean }>({ second: 1, first: null }, checks)).toThrow(
    'First must be',
  )
})
