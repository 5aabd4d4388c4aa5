import { expect, test } from 'vitest'
import type { AnswerPiece } from '../Answer.ts'
import { listen } from './listen.ts'
import { thoughtsApart } from './thoughtsApart.ts'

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
])('a stream with %s', async (_, contents, text, reasoning) => {
  async function* pieces(): AsyncGenerator<AnswerPiece> {
    for (const content of contents) yield { type: 'delta', content }
    yield { type: 'done', stopReason: 'end_turn', usage: null }
  }
  expect(await listen(thoughtsApart(pieces()), { onText() {} })).toMatchObject({
    text,
    reasoning,
    stopReason: 'end_turn',
  })
})
