import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, expect, it, vi } from 'vitest'
import { FilesProvider } from '../tools/builtin/files/FilesProvider.ts'
import { TerminalProvider } from '../tools/builtin/terminal/TerminalProvider.ts'
import { call } from './testing/openEngine.ts'
import { testEngine } from './testing/testEngine.ts'

afterEach(() => vi.unstubAllEnvs())

it.each([
  ['.', 'asks'],
  ['..', 'asks'],
  ['boats/link', 'asks'],
  ['boats', 'reads'],
])('a command that was allowed in ~/%s: the next step %s', async (folder, outcome) => {
  const home = join(temporaryFolder(), 'ana')
  mkdirSync(join(home, 'boats'), { recursive: true })
  symlinkSync('..', join(home, 'boats/link'))
  vi.stubEnv('HOME', home)
  const place = join(home, folder)
  writeFileSync(join(place, 'diary.md'), 'Dear diary')
  const { engine, store } = await testEngine({
    script: [
      call('terminal_run', { program: 'node', args: ['-p', '1'], cwd: place }),
      call('files_read', { path: join(place, 'diary.md') }),
      { text: 'Stop.' },
    ],
    providers: [new FilesProvider(), new TerminalProvider()],
  })
  const { id } = engine.createTask({ intent: 'Count' })
  await engine.idle()
  const opened = () => engine.listPendingApprovals()[0]?.grantTargets.length
  await expect.poll(opened).toBe(outcome === 'asks' ? 0 : 1)
  const [asked] = engine.listPendingApprovals()
  engine.decideApproval(asked?.id ?? '', 'approve', { kind: 'local' }, { remember: true })
  await engine.idle()
  const [run, read] = store.listToolCalls(id)
  expect([run?.state, read?.state]).toEqual([
    'succeeded',
    outcome === 'asks' ? 'awaiting_approval' : 'succeeded',
  ])
})
