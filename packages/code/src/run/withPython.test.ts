import { chmodSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test, vi } from 'vitest'
import { Runner } from './Runner.ts'
import { withPython } from './withPython.ts'

test.skipIf(process.platform === 'win32')(
  'a command finds what the terminal of the user finds, and Python by the name that it has',
  async () => {
    const folder = temporaryFolder()
    const add = (name: string, text: string) => {
      writeFileSync(join(folder, name), `#!/bin/sh\n${text}\n`)
      chmodSync(join(folder, name), 0o755)
    }
    add('python3', 'echo python3 "$@"')
    // As a shell whose login sets the path anew, and whose own file adds to it only for people.
    add('shell', `[ "$1" = -ic ] && PATH=${folder}:$PATH || PATH=/usr/bin:/bin; shift; eval "$1"`)
    vi.stubEnv('SHELL', join(folder, 'shell'))
    vi.stubEnv('PATH', '/bin')
    const command = await withPython('python main.py')
    expect(command).toBe('python3 main.py')
    const { output } = await new Runner(() => {}).start(command, folder).completion
    vi.unstubAllEnvs()
    expect(output).toBe('python3 main.py\n')
  },
)
