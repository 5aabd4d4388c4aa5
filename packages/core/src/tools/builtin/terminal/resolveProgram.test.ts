import { mkdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { resolveProgram } from './resolveProgram.ts'

// The user's own terminal would add its folders.
beforeEach(() => vi.stubEnv('SHELL', '/none'))
afterEach(() => vi.unstubAllEnvs())

it('finds a program in the order of the search path, then of the extensions', async () => {
  const root = temporaryFolder()
  for (const file of ['1/tool.bat', '1/other', '2/tool.exe', '2/tool.com', '3/tool.com']) {
    mkdirSync(join(root, file, '..'), { recursive: true })
    writeFileSync(join(root, file), '')
  }
  mkdirSync(join(root, '1/tool.com'))
  vi.stubEnv('PATH', ['', join(root, '1'), join(root, '2'), join(root, '3')].join(delimiter))
  vi.stubEnv('PATHEXT', '.BAT;.CMD')
  expect(await resolveProgram('tool')).toEqual({ ok: true, file: join(root, '2/tool.com') })
  vi.stubEnv('PATHEXT', '.BAT; .EXE;.COM')
  expect(await resolveProgram('tool')).toEqual({ ok: true, file: join(root, '2/tool.exe') })
  expect(await resolveProgram('other')).toMatchObject({ ok: false })
})

it.skipIf(process.platform === 'win32')('finds a program without an extension that may be run', async () => {
  const root = temporaryFolder()
  for (const [folder, mode] of [
    ['1', 0o644],
    ['2', 0o755],
  ] as const) {
    mkdirSync(join(root, folder))
    writeFileSync(join(root, folder, 'tool'), '#!/bin/sh\n', { mode })
  }
  mkdirSync(join(root, '1/folder'))
  vi.stubEnv('PATH', [join(root, '1'), join(root, '2')].join(delimiter))
  expect(await resolveProgram('tool')).toEqual({ ok: true, file: join(root, '2/tool') })
  expect(await resolveProgram('folder')).toMatchObject({ ok: false })
  writeFileSync(join(root, '2/python3'), '#!/bin/sh\n', { mode: 0o755 })
  expect(await resolveProgram('python')).toEqual({ ok: true, file: join(root, '2/python3') })
})

it.runIf(process.platform === 'linux')(
  'takes no offer of macOS to install a program for the program',
  async () => {
    vi.stubEnv('PATH', '/usr/bin')
    expect(await resolveProgram('git')).toMatchObject({ ok: true })
    vi.spyOn(process, 'platform', 'get').mockReturnValue('darwin')
    onTestFinished(() => void vi.restoreAllMocks())
    expect(await resolveProgram('git')).toMatchObject({ ok: false })
  },
)

it('has Node.js on every computer, but no Python', async () => {
  vi.stubEnv('PATH', temporaryFolder())
  expect(await resolveProgram('node')).toEqual({ ok: true, file: process.execPath })
  expect(await resolveProgram('py')).toMatchObject({
    ok: false,
    error: 'Could not find a runnable program (.exe or .com) named "py" on PATH.',
  })
})

it.each([
  ['../git', 'must be a bare program name, not a path.'],
  ['C:git', 'must be a bare program name, not a path.'],
  ['script.cmd', 'so ".cmd" files'],
  ['python3.11', 'so ".11" files'],
])('refuses %s', async (program, error) => {
  expect(await resolveProgram(program)).toEqual({ ok: false, error: expect.stringContaining(error) })
})

it.skipIf(process.platform === 'win32')(
  'finds what the terminal of the user adds, as for Node.js',
  async () => {
    const root = temporaryFolder()
    const write = (name: string, text: string) =>
      writeFileSync(join(root, name), `#!/bin/sh\n${text}\n`, { mode: 0o755 })
    write('shell', `PATH=${root}/nvm:/bin; eval "$2"`)
    mkdirSync(join(root, 'nvm'))
    write('nvm/tool', '')
    // As a menu starts Velmora.
    vi.stubEnv('PATH', '/bin')
    vi.stubEnv('SHELL', join(root, 'shell'))
    expect(await resolveProgram('tool')).toEqual({ ok: true, file: join(root, 'nvm/tool') })
  },
)
