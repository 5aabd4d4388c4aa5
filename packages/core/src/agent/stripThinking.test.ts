import { expect, test } from 'vitest'
import { stripThinking, withoutThoughts } from './stripThinking.ts'

test.each([
  ['a <think>x\ny</think>b <think>', undefined, 'a b <think>'],
  ['plan</think>\nAnswer ', undefined, 'plan</think>\nAnswer'],
  ['plan</think>\nAnswer ', 'begun', 'Answer'],
  ['<think>never ended', 'begun', '<think>never ended'],
  ['<think>a</think>b<think>still', 'unfinished', 'b'],
] as const)('%j with its thoughts %s', (text, open, said) => {
  expect(stripThinking(text, open)).toBe(said)
})

test.each([
  [' b)', undefined, ' b)'],
  ['\n  return x\n', 'begun', '\n  return x\n'],
  ['<think>hm</think>\n \n  b <think>c</think>', 'begun', '  b '],
  ['plan</think>\n\n  b', 'begun', '  b'],
] as const)('%j keeps every blank that counts', (text, open, said) => {
  expect(withoutThoughts(text, open)).toBe(said)
})
