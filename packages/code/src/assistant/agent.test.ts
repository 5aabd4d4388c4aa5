import { expect, test } from 'vitest'
import type { CodeTurn } from '../models/conversation.ts'
import { shortenResults } from './agent.ts'
import { clip3 } from './clip.ts'

test('old results make room for new ones, only as many as needed', () => {
  const result = (length: number): CodeTurn => {
    return { role: 'tool', callId: 'c', name: 'search', content: 'x'.repeat(length) }
  }
  const turns: CodeTurn[] = [
    { role: 'user', content: 'y'.repeat(3_500) },
    result(400),
    result(3_500),
    result(3_500),
  ]
  shortenResults(turns, 2_300)
  expect(turns.map(({ content }) => content.length)).toEqual([3_500, 400, 327, 3_500])
  shortenResults(turns, 2_300)
  expect(turns[3]?.content).toHaveLength(3_500)
})

test('a long text keeps both ends', () => {
  expect(clip3('12345', 5)).toBe('12345')
  expect(clip3('123456', 5)).toBe('12\n… (2 characters left out) …\n56')
})
