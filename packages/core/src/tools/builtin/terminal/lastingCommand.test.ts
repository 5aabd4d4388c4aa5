import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it, onTestFinished, vi } from 'vitest'
import type { Lasting } from '../../../types/action.ts'
import { changesSince, lastingCommand } from './lastingCommand.ts'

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

// There Velmora is installed on Windows.
it.skipIf(process.platform === 'win32')(
  'asks nobody again because an update has replaced Velmora’s own Node.js in the home folder',
  async () => {
    vi.stubEnv('HOME', '/')
    onTestFinished(() => void vi.unstubAllEnvs())
    const cwd = temporaryFolder()
    writeFileSync(join(cwd, 'a.js'), '')
    const found = { file: process.execPath, addresses: [] }
    const command = { program: 'node', args: ['a.js'], cwd }
    const lasting = await lastingCommand(command, found, { concerning: () => new Map() })
    expect(Object.keys(lasting?.files ?? {})).toEqual([join(cwd, 'a.js')])
  },
)
