import { expect, test } from 'vitest'
import { gotNowhere } from './gotNowhere.ts'

const numbered = (line: (i: number) => string) => Array.from({ length: 80 }, (_, i) => line(i)).join('\n')
const ROUND = 'Wait, maybe I should first look at the folder again. But what if it is empty?\n'
/** The same few sentences, in no order. */
const inCircles = numbered(i => ROUND.split(/(?<=[.?]) /)[((i * i * 7) % 11) % 2] ?? '')
const rule = (i: number) =>
  `  { "conditions": [{ "fn": "stringEquals", "argv": [{ "ref": "Region" }, "${(i * 7919).toString(36)}"] }], "type": "error" },`
const licence = (i: number) =>
  `Copyright ${2000 + (i % 9)} ${(i * 7919).toString(36)}. Permission is hereby granted, free of charge, to any person who has a copy.`

test.each([
  ['thoughts without an answer', { reasoning: 'Let me see.' }, 'thinks'],
  ['the same few sentences', { text: ROUND.repeat(30) }, 'repeats'],
  [
    'a call that never ends',
    { calls: [{ id: '1', name: 'write', args: { text: '0, '.repeat(900) } }] },
    'repeats',
  ],
  ['thoughts in circles behind a first word', { text: 'Sure.', reasoning: inCircles }, 'repeats'],
  ['code', { calls: [{ id: '1', name: 'write', args: { text: numbered(rule) } }] }, undefined],
  [
    'a list of licences',
    { calls: [{ id: '1', name: 'write', args: { text: numbered(licence) } }] },
    undefined,
  ],
  [
    'a long list',
    { text: numbered(i => `${i}. ${i * i} boats left port ${i % 7} on day ${i * 3}.`) },
    undefined,
  ],
  ['a table', { text: numbered(i => `| ${i} | ${i * 17} | open | ${i * 31} |`) }, undefined],
  ['a short refrain', { text: ROUND.repeat(3) }, undefined],
])('%s that is cut off gets nowhere: %s', (_, part, expected) => {
  const answer = { text: '', reasoning: '', calls: [], usage: null, ...part }
  expect(gotNowhere({ ...answer, stopReason: 'max_tokens' })).toBe(expected)
  expect(gotNowhere({ ...answer, stopReason: 'end_turn' })).toBeUndefined()
})
