import { expect, test } from 'vitest'
import { joinPaths } from './programPath.ts'

test.each([
  ['started from a menu', '/usr/bin:/bin', '/nvm/bin:/usr/bin:/bin:/late', '/nvm/bin:/usr/bin:/bin:/late'],
  ['started for a project', '/venv/bin:/pyenv:/usr/bin', '/pyenv:/venv/bin:/pyenv:/usr/bin', undefined],
  ['without an answer', '/usr/bin:/bin', '', undefined],
])('programs are found %s', (_, own, terminals, joined = own) => {
  expect(joinPaths(own, terminals)).toBe(joined)
})
