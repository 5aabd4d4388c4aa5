import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { AgreedPrograms, runPrepared } from '@velmora/git'
import { repositoryOfPrograms } from '@velmora/git/testing'
import { temporaryFolder } from '@velmora/ground/testing'
import { beforeEach, expect, test, vi } from 'vitest'
import { projectOverview } from '../assistant/projectOverview.ts'
import { uncommittedChanges } from '../assistant/uncommittedChanges.ts'
import { projectFiles } from '../files/projectFiles.ts'
import { Workspace } from '../files/Workspace.ts'
import { Runner } from '../run/Runner.ts'
import { refuseConflicts } from './conflicts.ts'
import { committedFiles, gitCommit, gitOriginal, gitStatus, lookAtGit, readStatus } from './git.ts'
import { gitInProject } from './gitInProject.ts'
import { stageInProject } from './lookAtProject.ts'
import { projectAround } from './projectAround.ts'
import { restoreStaged, stagedChanges } from './staged.ts'

beforeEach(() => {
  // Neither this computer's settings nor its user count.
  for (const role of ['AUTHOR', 'COMMITTER']) {
    vi.stubEnv(`GIT_${role}_NAME`, 'Test')
    vi.stubEnv(`GIT_${role}_EMAIL`, 'test@example.com')
  }
  vi.stubEnv('GIT_CONFIG_GLOBAL', '/dev/null')
  return () => vi.unstubAllEnvs()
})

const commit = (root: string, message: string, runner = new Runner(() => {}), read?: string) =>
  gitCommit(root, message, { runner, agreed }, read)

const agreed = new AgreedPrograms()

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

test('a new branch is pushed, and joined with what others did, once the user has read that the server is a folder elsewhere', async () => {
  const { root, git, write } = repository()
  write('a', '')
  await commit(root, 'First')
  const server = join(temporaryFolder(), 'server.git')
  git('clone', '-q', '--bare', '.', server)
  git('remote', 'add', 'origin', server)
  git('checkout', '-qb', 'new')
  const push = (read?: string) => gitInProject(root, ['push'], agreed, read)
  const question = await push()
  if (!('programs' in question)) throw new Error('Nothing was asked.')
  expect(question.programs).toBe(`${server} (repository elsewhere on this computer)`)
  await push(question.digest)
  const run = await push()
  if ('programs' in run) throw new Error(`Asked again: ${run.programs}`)
  expect(await runPrepared(run)).toMatchObject({ ok: true })
  expect(git('rev-parse', '--abbrev-ref', '@{upstream}')).toBe('origin/new\n')

  // Others have gone on there, and so has the user.
  git('push', '-q', 'origin', `${git('commit-tree', '-p', 'HEAD', '-m', 'Theirs', 'HEAD^{tree}').trim()}:new`)
  write('b', '')
  await commit(root, 'Ours')
  const pull = await gitInProject(root, ['pull'], agreed)
  if ('programs' in pull) throw new Error(`Asked again: ${pull.programs}`)
  expect(await runPrepared(pull)).toMatchObject({ ok: true })
  expect(git('log', '--format=%s', '-1')).toMatch(/^Merge branch 'new' of /)
})

test('no look of the workspace runs anything that a project names', async () => {
  const { root, hasRun } = repositoryOfPrograms()
  const workspace = new Workspace(root)
  expect(await lookAtGit(root)).toMatchObject({ branch: 'main' })
  expect(await gitOriginal(root, 'a.txt')).toBe('two\n')
  expect((await committedFiles(root, ['a.txt']))?.size).toBe(1)
  const staged = await stagedChanges(root)
  await stageInProject(root, `100644 ${'1'.repeat(40)}\tnew.txt\0`)
  await restoreStaged(root, 'new.txt', staged)
  await refuseConflicts(root)
  expect(await projectAround(join(root, 'inside'))).toMatchObject({ name: 'inside' })
  expect((await projectFiles(root)).files).toContain('a.txt')
  expect(await projectOverview(workspace, 1_000)).toContain('a.txt')
  expect(await uncommittedChanges(workspace, 1_000)).toContain('+three')
  expect(await commit(root, 'All')).toMatchObject({ programs: expect.stringContaining('core.fsmonitor') })
  expect(hasRun()).toBe(false)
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

test('a hook runs once it was read, is seen at work, and can be stopped', async () => {
  const { root, git, write } = repository()
  const writeHook = (text: string) =>
    writeFileSync(join(root, '.git/hooks/pre-commit'), `#!/bin/sh\n${text}\n`, { mode: 0o755 })
  writeHook('touch checked')
  write('a', 'a')
  const question = await commit(root, 'First')
  expect(question?.programs).toMatch(/^\.git\/hooks\/pre-commit \(hook, version \w+\)$/)
  expect([existsSync(join(root, 'checked')), git('status', '--short')]).toEqual([false, '?? a\n'])
  expect(await commit(root, 'First', undefined, question?.digest)).toBeUndefined()
  expect(existsSync(join(root, 'checked'))).toBe(true)
  expect(await commit(root, 'Second')).toBeUndefined()

  writeHook('echo checking\nsleep 60')
  write('a', 'b')
  const changed = await commit(root, 'Third', undefined, question?.digest)
  const runner: Runner = new Runner(event => {
    if (event.t === 'data' && event.data.includes('checking')) void runner.kill(event.runId)
  })
  await expect(commit(root, 'Third', runner, changed?.digest)).rejects.toThrow('The commit was stopped.')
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

test('a project uses its own repository, and none that only its files name', async () => {
  const { root, git, write } = repository()
  write('a', 'a')
  mkdirSync(join(root, 'part/bin'), { recursive: true })
  write('part/bin/run', '')
  await commit(root, 'First')
  const beside = join(temporaryFolder(), 'beside')
  git('worktree', 'add', '-q', beside)
  git('config', 'core.fsmonitor', `touch ${join(root, 'ran')}; false`)
  expect(await gitStatus(beside)).toMatchObject({ branch: 'beside', changes: [] })
  expect((await projectFiles(join(root, 'part'))).files).toEqual(['bin/run'])
  const packed = temporaryFolder()
  writeFileSync(join(packed, '.git'), readFileSync(join(beside, '.git')))
  expect(await gitStatus(packed)).toBeNull()
  await expect(commit(packed, 'Spy')).rejects.toThrow('is outside the open folder')
  expect(existsSync(join(root, 'ran'))).toBe(false)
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
