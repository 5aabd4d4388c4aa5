import { expect, it } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { toldByPress } from './toldByPress.ts'

it.each([
  ['Do you really want to execute the following query?', 'No', true],
  ['Do you really want to execute the following query?', 'Yes', false],
  // There, a "No" cancels something.
  ['Do you want to keep your order?', 'No', false],
  ['Prices', 'No', false],
])('knows who only declines: %s %s', (question, name, declines) => {
  const reading = readingOf(`- group "${question}":\n  - text: ${question}\n  - button "${name}" [ref=e1]`)
  const button = reading.elements.get('e1')
  expect(button && toldByPress(button, { kind: 'blank' }).declines === true).toBe(declines)
})
