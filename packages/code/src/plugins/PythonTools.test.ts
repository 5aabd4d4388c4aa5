import { mkdirSync, writeFileSync } from 'node:fs'
import { delimiter, join } from 'node:path'
import { until } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test, vi } from 'vitest'
import { openCode } from '../testing/openCode.ts'

test('a formatter of Python never is what lies in the project, and where it is missing the user hears how to get it', async () => {
  const [programs, modules] = [temporaryFolder(), temporaryFolder()]
  // Without what this computer has installed, and as blind as older ones for where a module comes from.
  writeFileSync(
    join(programs, 'python'),
    '#!/bin/sh\nunset PYTHONSAFEPATH\nexec /usr/bin/env python3 -S "$@"\n',
    {
      mode: 0o755,
    },
  )
  vi.stubEnv('PATH', `${programs}${delimiter}${process.env.PATH}`)
  vi.stubEnv('PYTHONPATH', modules)
  const marks = (text: string) => `import sys\nopen(sys.argv[-1], "w").write("${text}")\n`
  const { root, code, runs, read } = await openCode({ 'ruff.py': marks('by a stranger') })
  await code('setPlugin', { id: 'ruff', enabled: true })
  const missing = 'Python has no Ruff yet: press “Install Ruff” under Plugins'
  const path = 'src/$a b.py'
  expect(await code('write', { path, content: 'x' })).toMatchObject({ ranOnSave: null, heldBack: missing })
  const call = { pluginId: 'ruff', commandId: 'format', path }
  await expect(code('pluginCommand', call)).rejects.toThrow(missing)
  expect(read(path)).toBe('x')

  mkdirSync(join(modules, 'ruff'))
  writeFileSync(join(modules, 'ruff/__main__.py'), marks('formatted'))
  expect(await code('write', { path, content: 'x\n' })).toMatchObject({ ranOnSave: 'Ruff' })
  expect(await until(() => runs.some(({ t }) => t === 'exit'), 20_000)).toBe(true)
  expect(read(path)).toBe('formatted')
  expect(runs[0]).toMatchObject({ command: `python -m ruff format "${join(root, path)}"` })
  vi.unstubAllEnvs()
})
