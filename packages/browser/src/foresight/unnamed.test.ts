import { expect, test } from 'vitest'
import { readingOf } from '../session/PageReading.ts'
import { describeStep } from './describeStep.ts'
import { withUnnamed } from './unnamed.ts'

test.each([
  ['dialog:\n  - paragraph: Are you sure you want to delete this entry?', true],
  ['dialog "Bookings":\n  - paragraph: Are you sure you want to delete Tom Reed?', false],
  ['dialog:\n  - paragraph: Delete “the old one” and all that belongs to it?', false],
  ['article:\n  - heading "The lake is open again"', false],
  [`main:\n  - heading "Members"${'\n  - row:\n    - text: Ann\n    - button "Edit"'.repeat(3)}`, true],
])('says of what the page doesn’t name that it doesn’t: %s', (page, isUnnamed) => {
  const reading = readingOf(`- ${page}\n  - button "Yes" [ref=e1]`)
  const asked = { pressed: reading.elements.get('e1'), isPurchase: false, isKey: false }
  const details = withUnnamed(describeStep(asked, reading), 'delete')
  const told = "The page doesn't show here what this deletes"
  expect(details.some(({ value }) => value === told)).toBe(isUnnamed)
})
