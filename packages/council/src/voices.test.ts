import { expect, test } from 'vitest'
import type { CouncilRound } from './types.ts'
import { voicesIn } from './voices.ts'

const seat = { id: 's1', memberKey: 'local:ada:q4', label: 'Ada', role: null, brief: null }

const round = (kind: CouncilRound['kind'], text: string): CouncilRound => {
  return { kind, entries: [{ seatId: seat.id, state: 'done', text, error: null }] }
}

test.each([
  ['Rent now.\n\n**Changed:** I added when.\nAnd why.', 'Rent now.'],
  ['**Changed:** I added when.\n\nRent now.', 'Rent now.'],
  ['Changed: nothing', 'Rent.'],
])('after the review %j, a seat says', (improved, said) => {
  const voices = voicesIn([seat], [round('answer', 'Rent.'), round('review', improved)])
  expect(voices.map(({ text }) => text)).toEqual([said])
})
