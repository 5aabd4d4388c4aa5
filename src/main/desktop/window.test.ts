import { expect, test } from 'vitest'
import { nextZoom } from './window.ts'

test('zooming stops at its ends', () => {
  const press = (key: string, times: number, from: number) =>
    Array.from({ length: times }).reduce<number>(level => nextZoom(level, key), from)
  expect(press('=', 9, 0)).toBe(4)
  expect(press('-', 9, 0)).toBe(-3)
  expect(press('+', 1, 0)).toBe(0.5)
  expect(press('0', 1, 2.5)).toBe(0)
})
