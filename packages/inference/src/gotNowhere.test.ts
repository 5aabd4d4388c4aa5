import { expect, test } from 'vitest'
import { gotNowhere } from './gotNowhere.ts'

const numbered = (line: (i: number) => string) => Array.from({ length: 80 }, (_, i) => line(i)).join('\n')
const ROUND = 'Wait, maybe I should first look at the folder again. But what if it is empty?\n'

test.each([
  ['thoughts without an answer', { reasoning: 'Let me see.' }, true],
  ['the same few sentences', { text: ROUND.repeat(30) }, true],
  [
    'a call that never ends',
    { calls: [{ id: '1', name: 'write', args: { text: '0, '.repeat(900) } }] },
    true,
  ],
  ['a long list', { text: numbered(i => `${i}. ${i * i} boats left port ${i % 7} on day ${i * 3}.`) }, false],
  ['a table', { text: numbered(i => `| ${i} | ${i * 17} | open | ${i * 31} |`) }, false],
  ['a short refrain', { text: ROUND.repeat(3) }, false],
])('%s that is cut off gets nowhere: %o', (_, part, expected) => {
  const answer = { text: '', reasoning: '', calls: [], usage: null, ...part }
  expect(gotNowhere({ ...answer, stopReason: 'max_tokens' })).toBe(expected)
  expect(gotNowhere({ ...answer, stopReason: 'end_turn' })).toBe(false)
})
