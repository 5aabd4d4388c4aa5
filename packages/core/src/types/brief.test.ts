import { expect, test } from 'vitest'
import { briefForUser, briefFrom } from './brief.ts'

test('the user reads of a delegated task what was asked, and nothing that is only for its agent', () => {
  const full = { goal: 'Read it.\n\nThen sum up.', expectedOutput: 'A list', inputs: 'The file is /papers/a' }
  expect(briefForUser(briefFrom('boss', full))).toBe(
    'Read it.\n\nThen sum up.\n\nExpected output: A list\n\nWith this:\nThe file is /papers/a',
  )
  expect(briefForUser(briefFrom('boss', { goal: 'Read it' }))).toBe('Read it')
  expect(briefForUser('Goal: win')).toBe('Goal: win')
})
