import { expect, test } from 'vitest'
import { shortcutLabel, shortcutProblem } from './shortcut.ts'

test.each([
  ['Control+Alt+Escape', 'Ctrl+Alt+Esc'],
  [' ctrl + s ', 'Ctrl+S'],
  ['Ctrl+tab', 'Ctrl+tab'],
  ['Super+plus', 'Win++'],
  ['constructor+a', 'constructor+A'],
])('%s reads %s', (accelerator, label) => {
  expect(shortcutLabel(accelerator)).toBe(label)
})

test.each([
  ['Control+Alt+Escape', null],
  ['ctrl+alt+f24', null],
  ['Ctrl+Control+X', null],
  ['Meta+?', null],
  ['S', 'Use a combination such as Ctrl+Alt+Esc.'],
  ['Ctrl++', 'Use a combination such as Ctrl+Alt+Esc.'],
  [`Ctrl+${' '.repeat(60)}S`, 'Use a combination such as Ctrl+Alt+Esc.'],
  ['Ctrl+Shift', 'The shortcut needs a key after the modifiers, such as Esc or S.'],
  ['Ctrl+F25', 'The shortcut needs a key after the modifiers, such as Esc or S.'],
  ['Ctrl+Alt+Esc+X', 'Only Ctrl, Alt, Shift and the Windows key can be combined with a key.'],
  ['Hyper+A', 'Only Ctrl, Alt, Shift and the Windows key can be combined with a key.'],
  ['Alt+Alt+A', 'Each modifier can be used once.'],
  ['Shift+A', 'Include Ctrl, Alt or the Windows key so normal typing never triggers it.'],
])('%s as the stop shortcut: %s', (accelerator, problem) => {
  expect(shortcutProblem(accelerator)).toBe(problem)
})
