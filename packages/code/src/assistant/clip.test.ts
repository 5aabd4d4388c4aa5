import { expect, test } from 'vitest'
import { clip3, clipAround } from './clip.ts'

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
