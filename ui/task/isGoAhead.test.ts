import { expect, test } from 'vitest'
import { isGoAhead } from './isGoAhead.ts'

test('only a bare yes carries out a plan', () => {
  const texts = [
    'Yes, do it',
    'ok. Do it now, please!',
    'Go ahead',
    "Don't do it yet",
    'Do it, but by month',
    'Redo it',
  ]
  expect(texts.filter(isGoAhead)).toEqual(texts.slice(0, 3))
})
