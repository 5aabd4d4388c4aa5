import { expect, test } from 'vitest'
import { closePrompt, nextZoom, quitPrompt } from './window.ts'

test('zooming stops at its ends', () => {
  const press = (key: string, times: number, from: number) =>
    Array.from({ length: times }).reduce<number>(level => nextZoom(level, key), from)
  expect(press('=', 9, 0)).toBe(4)
  expect(press('-', 9, 0)).toBe(-3)
  expect(press('+', 1, 0)).toBe(0.5)
  expect(press('0', 1, 2.5)).toBe(0)
})

test('the questions speak of one task or of several', () => {
  expect(closePrompt(1).detail).toBe(
    'Quitting pauses it now, and you can resume it the next time you open Velmora. Or keep Velmora running in the tray so it can finish.',
  )
  expect(quitPrompt(3)).toEqual({
    message: '3 tasks are still running.',
    detail: 'Quitting pauses them now, and you can resume them the next time you open Velmora.',
    buttons: ['Quit and pause', 'Keep running'],
  })
})
