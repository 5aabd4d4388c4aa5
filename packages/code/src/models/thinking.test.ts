import { expect, test } from 'vitest'
import { stripThink, ThinkFilter } from './thinking.ts'

test.each([
  ['tags in one piece', ['Sure<think>plan</think>Done'], 'SureDone', 'plan'],
  [
    'a beginning that comes in pieces',
    ['x < y <', 'th', 'ink>plan</think>', 'Done <'],
    'x < y Done <',
    'plan',
  ],
  ['an end that comes in two pieces', ['<think>a </th', 'ink>Answer'], 'Answer', 'a '],
  ['what only looks like an end', ['<think>a </th', 'is <', ' b</think>c'], 'c', 'a </this < b'],
  ['thoughts without an end', ['<think>a </thi'], '', 'a </thi'],
])('a stream with %s', (_, pieces, text, reasoning) => {
  const heard = { text: '', reasoning: '' }
  const filter = new ThinkFilter({
    onText(piece) {
      heard.text += piece
    },
    onReasoning(piece) {
      heard.reasoning += piece
    },
  })
  for (const piece of pieces) filter.add(piece)
  filter.end()
  expect(heard).toEqual({ text, reasoning })
})

test('a whole text loses its thoughts, also those that began before it', () => {
  expect(stripThink('a <think>x\ny</think>b')).toBe('a b')
  expect(stripThink('plan</think>\nAnswer ')).toBe('Answer')
  expect(stripThink('<think>never ended')).toBe('<think>never ended')
})
