import { expect, test } from 'vitest'
import type { CodeTurn } from '../models/conversation.ts'
import { shortenResults } from './agent.ts'
import { clip3, clipAround } from './clip.ts'

test('old results make room for new ones, only as many as needed', () => {
  const result = (length: number): CodeTurn => {
    return { role: 'tool', callId: 'c', name: 'search', content: 'x'.repeat(length) }
  }
  const turns: CodeTurn[] = [
    { role: 'user', content: 'y'.repeat(3_500) },
    result(400),
    result(3_500),
    result(3_500),
    { role: 'assistant', content: '' },
    result(3_500),
  ]
  const lengths = () => turns.map(({ content }) => content.length)
  shortenResults(turns, 3_300)
  expect(lengths()).toEqual([3_500, 400, 327, 3_500, 0, 3_500])
  shortenResults(turns, 3_300)
  expect(lengths()).toEqual([3_500, 400, 327, 3_500, 0, 3_500])
  // What the model hasn't read yet keeps as much as fits.
  shortenResults(turns, 1_800)
  expect(lengths().slice(0, 5)).toEqual([3_500, 400, 327, 327, 0])
  expect(lengths()[5]).toBeGreaterThan(1_500)
})

test('a long text keeps both ends', () => {
  expect(clip3('12345', 5)).toBe('12345')
  expect(clip3('123456', 5)).toBe('12\n… (2 characters left out) …\n56')
})

test('a long text keeps what stands around the cursor', () => {
  const lines = Array.from({ length: 1_000 }, (_, index) => `line ${index + 1}`)
  const text = lines.join('\n')
  const around = (line: number) => clipAround(line, text, 400)
  expect(around(1)).toBe(clip3(text, 400))
  for (const line of [1, 2, 500, 999, 1_000]) {
    expect(around(line).length).toBeLessThan(500)
    for (const kept of [1, line, 1_000]) expect(around(line).split('\n')).toContain(`line ${kept}`)
  }
  expect(clipAround(2_000, 'short', 400)).toBe('short')
  expect(clipAround(3, 'a\nb\nc', 400)).toBe('a\nb\nc')
})
