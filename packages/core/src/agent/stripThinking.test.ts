import { expect, test } from 'vitest'
import { stripThinking } from './stripThinking.ts'

test.each([
  ['a <think>x\ny</think>b <think>', undefined, 'a b <think>'],
  ['plan</think>\nAnswer ', undefined, 'plan</think>\nAnswer'],
  ['plan</think>\nAnswer ', 'begun', 'Answer'],
  ['<think>never ended', 'begun', '<think>never ended'],
  ['<think>a</think>b<think>still', 'unfinished', 'b'],
] as const)('%j with its thoughts %s', (text, open, said) => {
  expect(stripThinking(text, open)).toBe(said)
})
