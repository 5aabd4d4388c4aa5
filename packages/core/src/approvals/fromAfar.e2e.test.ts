import { execFileSync } from 'node:child_process'
import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { call } from '../engine/testing/openEngine.ts'
import { testEngine } from '../engine/testing/testEngine.ts'
import { FilesProvider } from '../tools/builtin/files/FilesProvider.ts'
import { TerminalProvider } from '../tools/builtin/terminal/TerminalProvider.ts'

const write = (path: string, mode = 'create') => ['files_write', { path, content: 'text', mode }] as const
const run = (line: string) => {
  const [program = '', ...args] = line.split(' ')
  return ['terminal_run', { program, args }] as const
}

const read = (path: string) => ['files_read', { path }] as const

it.each([
  [read('.keys/own'), 'asks for the PIN'],
  [read('letter.txt'), 'is enough'],
  [write('x.js'), 'asks for the PIN'],
  [write('.profile', 'append'), 'asks for the PIN'],
  [write('numbers.txt', 'append'), 'asks for the PIN'],
  [write('.git/hooks/pre-commit'), 'asks for the PIN'],
  [run('node x.js'), 'asks for the PIN'],
  [run('python3 -m http.server'), 'asks for the PIN'],
  [run('git apply new.txt'), 'asks for the PIN'],
  [run('git -c core.pager=x add .'), 'asks for the PIN'],
  [write('diary.md'), 'is enough'],
  [write('diary.txt', 'append'), 'is enough'],
  [run('git add .'), 'is enough'],
] as const)('the word of a phone on %j %s', async ([tool, input], outcome) => {
  const root = temporaryFolder()
  execFileSync('git', ['init', '-q'], { cwd: root })
  writeFileSync(join(root, 'report.js'), '')
  mkdirSync(join(root, '.keys'))
  for (const file of ['.keys/own', 'letter.txt']) writeFileSync(join(root, file), 'text')
  symlinkSync('report.js', join(root, 'numbers.txt'))
  const { engine } = await testEngine({
    script: [
      call(tool, 'path' in input ? { ...input, path: join(root, input.path) } : { ...input, cwd: root }),
      { text: 'Stop.' },
    ],
    providers: [new FilesProvider(), new TerminalProvider()],
  })
  engine.createTask({ intent: 'Do it', origin: { kind: 'remote', deviceId: 'phone' } })
  await engine.idle()
  const [asked] = engine.listPendingApprovals()
  const approve = () =>
    engine.decideApproval(asked?.id ?? '', 'approve', { kind: 'remote', deviceId: 'phone', stepUp: false })
  if (outcome === 'is enough') expect(approve().state).toBe('approved')
  else expect(approve).toThrow('needs step-up verification')
})
