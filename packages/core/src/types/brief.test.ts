import { expect, test } from 'vitest'
import { askedIn, briefFrom } from './brief.ts'

test('the user reads of a delegated task what was asked, and nothing that is only for its agent', () => {
  const full = { goal: 'Read it.\n\nThen sum up.', expectedOutput: 'A list', inputs: 'The file is /papers/a' }
  expect(askedIn(briefFrom('boss', full))).toBe(
    'Read it.\n\nThen sum up.\n\nExpected output: A list\n\nWith this:\nThe file is /papers/a',
  )
  expect(askedIn(briefFrom('boss', { goal: 'Read it' }))).toBe('Read it')
  expect(askedIn('Goal: win')).toBe('Goal: win')
})
