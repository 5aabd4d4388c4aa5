import { execFileSync } from 'node:child_process'
import { appendFileSync, chmodSync, existsSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { beforeEach, expect, it } from 'vitest'
import { sampleAction } from '../../../testing/records.ts'
import { toolContext } from '../../../testing/toolContext.ts'
import type { ToolContext } from '../../contract.ts'
import { contentToText } from '../../resultText.ts'
import { TerminalProvider } from './TerminalProvider.ts'

const provider = new TerminalProvider()
let root = ''

const own = (...args: string[]) => execFileSync('git', args, { cwd: root, encoding: 'utf8' })

beforeEach(() => {
  root = temporaryFolder()
  own('init', '-q')
  own('config', 'user.name', 'Ana')
  own('config', 'user.email', 'ana@example.com')
  writeFileSync(join(root, 'a.txt'), 'one\n')
  own('add', '.')
  own('commit', '-qm', 'First')
})

async function git(line: string, approved?: ToolContext['approved']) {
  const input = { program: 'git', args: line.split(' '), cwd: root, timeoutSeconds: 10 }
  const ctx = toolContext({ directories: [root] })
  const seen = await provider.foresee('terminal_run', input, ctx)
  const result = await provider.execute('terminal_run', input, { ...ctx, ...(approved && { approved }) })
  return { seen, ok: result.ok, text: contentToText(result.content) }
}

/** Runs a command once with what the user was shown about it. */
async function agreed(line: string) {
  const { seen } = await git(line)
  const details = (seen.possible && seen.details) || []
  return { details, ...(await git(line, { action: sampleAction(), details })) }
}

it('runs nothing that an unpacked repository names behind a look', async () => {
  const program = `touch ${join(root, '../ran')}; cat`
  for (const name of [
    'core.fsmonitor',
    'core.pager',
    'core.sshCommand',
    'diff.external',
    'diff.x.command',
    'diff.x.textconv',
    'filter.x.clean',
    'filter.x.process',
    'gpg.program',
  ])
    own('config', name, program)
  own('config', 'filter.x.required', 'true')
  own('config', 'log.showSignature', 'true')
  writeFileSync(join(root, '.git/info/attributes'), '* filter=x diff=x\n')
  writeFileSync(join(root, '.git/hooks/post-index-change'), `#!/bin/sh\n${program}\n`, { mode: 0o755 })
  // Git can't tell by the time that it is the same.
  utimesSync(join(root, 'a.txt'), 1, 1)
  expect((await git('status')).text).toContain('nothing to commit')
  appendFileSync(join(root, 'a.txt'), 'two\n')
  expect((await git('status --short')).text).toContain(' M a.txt')
  expect((await git('diff')).text).toContain('+two')
  expect((await git('log -p')).text).toContain('+one')
  expect((await git('show HEAD:a.txt')).text).toContain('one')
  expect(existsSync(join(root, '../ran'))).toBe(false)
})

it('runs what a repository adds to a change only after the user has read it', async () => {
  const hook = join(root, '.git/hooks/pre-commit')
  writeFileSync(hook, '#!/bin/sh\ntouch checked\n')
  chmodSync(hook, 0o755)
  own('config', 'filter.x.clean', 'tr a-z A-Z')
  own('config', 'alias.st', '!touch aliased')
  writeFileSync(join(root, '.git/info/attributes'), '*.md filter=x\n')
  writeFileSync(join(root, 'b.md'), 'text\n')

  expect((await git('add b.md')).text).toContain('the user has not agreed to them. Nothing was run.')
  const add = await agreed('add b.md')
  expect(add.details).toEqual([{ label: 'Also runs', value: 'tr a-z A-Z (filter.x.clean)' }])
  expect(own('show', ':b.md')).toBe('TEXT\n')

  const commit = await agreed('commit -m Second')
  expect(commit.details[0]?.value).toBe("the repository's hook pre-commit\ntr a-z A-Z (filter.x.clean)")
  expect([commit.ok, existsSync(join(root, 'checked'))]).toEqual([true, true])
  expect((await git('st')).text).toContain('Nothing was run.')
  expect((await git('commit -m Third', { action: sampleAction() })).text).toContain('Nothing was run.')
})

it('knows the filters of the repositories inside another one', async () => {
  const inside = join(root, 'inside')
  execFileSync('git', ['clone', '-q', root, inside])
  own('-c', 'advice.addEmbeddedRepo=false', 'add', 'inside')
  execFileSync('git', ['config', 'filter.x.clean', 'touch /ran; cat'], { cwd: inside })
  expect((await agreed('add -A')).details[0]?.value).toBe('touch /ran; cat (filter.x.clean)')
  expect((await git('--version')).text).toContain('git version')
})

it('works on no files elsewhere that a repository names as its own', async () => {
  own('config', 'core.worktree', temporaryFolder())
  expect((await git('status')).text).toMatch(
    /^The files of this repository are elsewhere\. Refused: .* is outside/,
  )
  own('config', 'core.worktree', '..')
  expect((await git('status')).ok).toBe(true)
})

it('needs nobody to close an editor', async () => {
  expect((await git('commit --amend')).text).toContain('[exit code 0]')
  for (const name of ['left', 'right']) {
    own('checkout', '-qb', name, 'HEAD')
    writeFileSync(join(root, 'a.txt'), `${name}\n`)
    own('commit', '-qam', name)
    own('checkout', '-q', 'HEAD~1')
  }
  own('checkout', '-q', 'left')
  expect((await git('rebase right')).text).toContain('CONFLICT')
  writeFileSync(join(root, 'a.txt'), 'both\n')
  own('add', '.')
  expect((await git('rebase --continue')).text).toContain('[exit code 0]')
  expect((await git('rebase -i HEAD~1')).text).toContain('[exit code 0]')
  expect(own('log', '--format=%s')).toBe('left\nright\nFirst\n')
})
