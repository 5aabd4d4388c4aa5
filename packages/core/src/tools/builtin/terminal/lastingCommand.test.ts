import { expect, it } from 'vitest'
import type { Lasting } from '../../../types/action.ts'
import { changesSince } from './lastingCommand.ts'

const now: Lasting = {
  version: 'b',
  starts: '/usr/bin/python3',
  files: { '/a/sum.py': '1', '/a/rates.py': '2' },
  written: { '/a/notes.txt': '2027-01-01T00:00:00.000Z' },
}

it.each<[string, Lasting, string]>([
  ['an answer of an earlier version', { version: 'a' }, 'Velmora was updated and asks once more.'],
  ['the same, which names the file', { version: 'a', files: { '/a/sum.py': '0' } }, '/a/sum.py'],
  ['a new file', { ...now, version: 'a', files: { '/a/sum.py': '1' } }, '/a/rates.py'],
])('tells what has changed since %s', (_, permitted, told) => {
  expect(changesSince(permitted, now).value).toBe(told)
})
