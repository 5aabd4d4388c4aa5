import { expect, test } from 'vitest'
import { closePrompt, quitPrompt } from './leavingPrompts.ts'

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
