import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { openBeside } from './openBeside.ts'

it.each([
  ['text: Hallway', 'Hallway'],
  ['button "Show":\n    - text: Hallway', ''],
])('takes the only entry that stands there once more for the open one, and no button: %s', (part, open) => {
  const entries = ['Hallway', 'Cellar'].map(name => `  - listitem:\n    - link:\n      - text: ${name}`)
  const page = `- list:\n${entries.join('\n')}\n- main:\n  - ${part}\n  - button "Save" [ref=e1]`
  const save = readingOf(page).elements.get('e1')
  expect(save && openBeside(save, '')).toBe(open)
})
