import { execFileSync } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, rmSync, utimesSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { beforeEach, expect, test, vi } from 'vitest'
import { Runner } from '../run/Runner.ts'
import { gitCommit, gitOriginal, gitStatus, readStatus } from './git.ts'

beforeEach(() => {
  // Neither this computer's settings nor its user count.
  for (const role of ['AUTHOR', 'COMMITTER']) {
    vi.stubEnv(`GIT_${role}_NAME`, 'Test')
    vi.stubEnv(`GIT_${role}_EMAIL`, 'test@example.com')
  }
  vi.stubEnv('GIT_CONFIG_GLOBAL', '/dev/null')
  return () => vi.unstubAllEnvs()
})

const commit = (root: string, message: string, runner = new Runner(() => {})) =>
  gitCommit(root, message, runner)

function repository() {
  const root = temporaryFolder()
  const git = (...args: string[]) => execFileSync('git', args, { cwd: root, stdio: 'pipe' }).toString()
  git('init', '-q', '-b', 'main')
  return { root, git, write: (name: string, text: string) => writeFileSync(join(root, name), text) }
}

test('a repository tells its branch and every kind of change', async () => {
  const { root, git, write } = repository()
  expect(await gitStatus(root)).toEqual({ branch: 'main', ahead: 0, behind: 0, changes: [] })
  for (const name of ['edited', 'gone', 'old name', 'staged']) write(name, `${name}\n`.repeat(20))
  await commit(root, 'First "quoted" $(touch pwned)')
  expect(git('log', '--format=%s').trim()).toBe('First "quoted" $(touch pwned)')
  expect(existsSync(join(root, 'pwned'))).toBe(false)

  write('edited', 'new')
  rmSync(join(root, 'gone'))
  git('mv', 'old name', 'new name')
  write('added é', '')
  git('add', 'added é')
  write('a -> b.txt', '')
  write('"a"\t\\.txt', '')
  const status = await gitStatus(root)
  expect(Object.fromEntries(status?.changes.map(({ path, status }) => [path, status]) ?? [])).toEqual({
    edited: 'modified',
    gone: 'deleted',
    'new name': 'renamed',
    'added é': 'added',
    'a -> b.txt': 'untracked',
    '"a"\t\\.txt': 'untracked',
  })
  expect(await gitOriginal(root, 'gone')).toBe('gone\n'.repeat(20))
  expect(await gitOriginal(root, 'a -> b.txt')).toBeNull()
  await commit(root, 'Second')
  await expect(commit(root, 'Third')).rejects.toThrow('nothing to commit')
})

test('a merge is committed once its conflicts are settled', async () => {
  const { root, git, write } = repository()
  const all = ['text', 'kept']
  for (const name of all) write(name, 'one\n')
  await commit(root, 'First')
  git('checkout', '-qb', 'other')
  write('text', 'theirs\n')
  rmSync(join(root, 'kept'))
  await commit(root, 'Theirs')
  git('checkout', '-q', 'main')
  for (const name of all) write(name, 'ours\n')
  await commit(root, 'Ours')
  expect(() => git('merge', 'other')).toThrow()

  await expect(commit(root, 'Merge')).rejects.toThrow(/Still in conflict: text\..*could not merge kept\./)
  write('text', 'both\n')
  await expect(commit(root, 'Merge')).rejects.toThrow('could not merge kept')
  git('rm', 'kept')
  await commit(root, 'Merge')
  expect(git('show', 'HEAD:text')).toBe('both\n')
})

test('a hook is seen at work, and can be stopped', async () => {
  const { root, write } = repository()
  writeFileSync(join(root, '.git/hooks/pre-commit'), '#!/bin/sh\necho checking\nsleep 60\n', { mode: 0o755 })
  write('a', 'a')
  const runner: Runner = new Runner(event => {
    if (event.t === 'data' && event.data.includes('checking')) void runner.kill(event.runId)
  })
  await expect(commit(root, 'First', runner)).rejects.toThrow('The commit was stopped.')
})

test('a commit without an author says how to name one', async () => {
  for (const role of ['AUTHOR', 'COMMITTER'])
    for (const part of ['NAME', 'EMAIL']) vi.stubEnv(`GIT_${role}_${part}`, undefined)
  const { root, git, write } = repository()
  // Git would otherwise make one up where the computer has a full name.
  git('config', 'user.useConfigOnly', 'true')
  write('new', '')
  await expect(commit(root, 'First')).rejects.toThrow('git config --global user.name "Your Name"')
})

test('a folder without a repository has no status', async () => {
  const root = temporaryFolder()
  expect(await gitStatus(root)).toBeNull()
  mkdirSync(join(root, '.git'))
  expect(await gitStatus(root)).toBeNull()
  expect(await gitOriginal(root, 'a')).toBeNull()
})

test('looking at a repository runs no program that it names', async () => {
  const { root, git, write } = repository()
  const pwn = `touch ${join(root, 'pwned')}; cat`
  write('kept', 'text\n')
  const inner = repository()
  inner.write('inside', 'text\n')
  inner.git('add', '.')
  inner.git('commit', '-qm', 'Inner')
  git('-c', 'protocol.file.allow=always', 'submodule', '--quiet', 'add', inner.root, 'sub')
  await commit(root, 'All')
  expect(await gitStatus(root)).toMatchObject({ branch: 'main', changes: [] })

  write('watch', `#!/bin/sh\n${pwn}\n`)
  chmodSync(join(root, 'watch'), 0o755)
  git('config', 'core.fsmonitor', './watch')
  for (const folder of [root, join(root, 'sub')]) {
    writeFileSync(join(folder, '.git-attributes-of-all'), '* filter=a=b\n')
    const own = (...args: string[]) => execFileSync('git', ['config', ...args], { cwd: folder })
    own('core.attributesFile', join(folder, '.git-attributes-of-all'))
    own('filter.a=b.clean', pwn)
    own('filter.a=b.required', 'true')
  }
  // As after unpacking, git can't tell by their times that these are the same.
  for (const file of ['kept', 'sub/inside']) utimesSync(join(root, file), 1, 1)
  // A file that the repository left on its server.
  const blob = git('rev-parse', 'HEAD:kept').trim()
  git('config', 'remote.origin.url', root)
  git('config', 'remote.origin.promisor', 'true')
  git('config', 'remote.origin.uploadpack', pwn)
  rmSync(join(root, '.git/objects', blob.slice(0, 2), blob.slice(2)))

  const status = await gitStatus(root)
  expect(status?.changes.map(({ path }) => path)).toEqual(['.git-attributes-of-all', 'watch'])
  expect(await gitOriginal(root, 'kept')).toBeNull()
  expect(existsSync(join(root, 'pwned'))).toBe(false)
})

test('the header tells how far two branches are apart', () => {
  expect(readStatus('## main...origin/main [ahead 2, behind 1]\0')).toMatchObject({
    branch: 'main',
    ahead: 2,
    behind: 1,
  })
  expect(readStatus('## HEAD (no branch)\0').branch).toBe('HEAD (no branch)')
})

test.each([
  ['MM', 'modified'],
  ['AM', 'added'],
  [' D', 'deleted'],
  ['C ', 'added'],
  ['UU', 'conflict'],
  ['DU', 'conflict'],
  ['AA', 'conflict'],
  ['DD', 'conflict'],
  [' T', 'modified'],
])('the pair "%s" means %s', (pair, status) => {
  expect(readStatus(`## main\0${pair} a\0`).changes).toEqual([{ path: 'a', status }])
})
