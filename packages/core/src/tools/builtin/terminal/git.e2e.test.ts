import { execFileSync } from 'node:child_process'
import {
  existsSync,
  mkdirSync,
  readFileSync,
  readlinkSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { join } from 'node:path'
import { AgreedPrograms } from '@velmora/git'
import { temporaryFolder } from '@velmora/ground/testing'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { sampleAction } from '../../../testing/records.ts'
import { toolContext } from '../../../testing/toolContext.ts'
import type { Decider } from '../../../types/approval.ts'
import type { ToolContext } from '../../contract.ts'
import { contentToText } from '../../resultText.ts'
import { EarlierFiles } from '../files/EarlierFiles.ts'
import { FilesProvider } from '../files/FilesProvider.ts'
import { TerminalProvider } from './TerminalProvider.ts'

let provider = new TerminalProvider()
let root = ''

const own = (...args: string[]) => execFileSync('git', args, { cwd: root, encoding: 'utf8' })

beforeEach(() => {
  provider = new TerminalProvider()
  root = temporaryFolder()
  own('init', '-q')
  own('config', 'user.name', 'Ana')
  own('config', 'user.email', 'ana@example.com')
  writeFileSync(join(root, 'a.txt'), 'one\n')
  own('add', '.')
  own('commit', '-qm', 'First')
})

afterEach(() => vi.unstubAllEnvs())

async function git(line: string, approved?: ToolContext['approved']) {
  const input = { program: 'git', args: line.split(' '), cwd: root, timeoutSeconds: 10 }
  const ctx = toolContext({ directories: [root] })
  const seen = await provider.foresee('terminal_run', input, ctx)
  const result = await provider.execute('terminal_run', input, { ...ctx, ...(approved && { approved }) })
  return { seen, ok: result.ok, unread: result.unread, text: contentToText(result.content) }
}

/** Runs a command once with what the user was shown about it. */
async function agreed(line: string) {
  const { seen } = await git(line)
  const details = (seen.possible && seen.details) || []
  return { details, ...(await git(line, { action: sampleAction(), details })) }
}

it('runs what a repository adds to a change only after the user has read it, and asks once', async () => {
  const hook = join(root, '.git/hooks/pre-commit')
  writeFileSync(hook, '#!/bin/sh\ntouch checked\n', { mode: 0o755 })
  own('config', 'filter.x.clean', 'tr a-z A-Z')
  own('config', 'alias.st', '!touch aliased')
  writeFileSync(join(root, '.git/info/attributes'), '*.md filter=x\n')
  writeFileSync(join(root, 'b.md'), 'text\n')

  expect((await git('add b.md')).text).toContain('isn’t what was agreed to')
  expect((await git('st')).text).toContain('Nothing was run.')
  expect((await git('add b.md', { action: sampleAction() })).text).toContain('Nothing was run.')
  expect((await git('status')).text).toContain('Untracked files')
  const add = await agreed('add b.md')
  expect(add.details).toEqual([
    {
      label: 'Also runs',
      value: expect.stringMatching(
        /^!touch aliased \(alias\.st in \.git\/config\)\n\.git\/hooks\/pre-commit \(hook, version \w+\)\ntr a-z A-Z /,
      ),
    },
    { label: 'Note', value: expect.stringContaining('until one of them changes') },
  ])
  expect(own('show', ':b.md')).toBe('TEXT\n')
  expect(await git('commit -m Second')).toMatchObject({ seen: { possible: true, details: [] }, ok: true })
  expect(existsSync(join(root, 'checked'))).toBe(true)

  writeFileSync(hook, '#!/bin/sh\ntouch other\n')
  expect((await git('commit --amend')).text).toContain('isn’t what was agreed to')
})

it('asks about a hook again after a change in the project, unless the user has read that', async () => {
  const programs = new AgreedPrograms()
  provider = new TerminalProvider({ agreed: programs })
  const files = new FilesProvider(undefined, programs.writes)
  writeFileSync(join(root, '.git/hooks/pre-commit'), '#!/bin/sh\nnpx --version\n', { mode: 0o755 })
  const asksAfter = async (name: string, decidedBy: Decider | null) => {
    const input = { path: join(root, name), content: '' }
    const approved = { action: sampleAction(), decidedBy }
    const ctx = toolContext({ directories: [root] })
    expect(await files.execute('files_write', input, { ...ctx, approved })).toMatchObject({ ok: true })
    return (await agreed('commit --allow-empty -m x')).details.length > 0
  }
  expect(await asksAfter('a.js', { kind: 'local' })).toBe(true)
  expect(await asksAfter('b.js', { kind: 'local' })).toBe(false)
  expect(await asksAfter('c.js', { kind: 'remote', deviceId: 'phone', stepUp: true })).toBe(true)
})

it('shows with whom a command talks, and talks to nobody else', async () => {
  own('config', 'remote.origin.url', 'https://127.0.0.1:1/me/boats')
  const { seen } = await git('push origin HEAD')
  const details = (seen.possible && seen.details) || []
  expect(details).toEqual([{ label: 'Address', value: 'https://127.0.0.1:1/me/boats' }])
  own('config', 'remote.origin.url', 'https://127.0.0.1:1/others')
  expect(await git('push origin HEAD', { action: sampleAction(), details })).toMatchObject({
    unread: [{ label: 'Address', value: 'https://127.0.0.1:1/others' }],
    text: expect.stringContaining('Nothing was run.'),
  })
})

it('signs in and commits as the user does, which no other program can', async () => {
  const names = ['SSH_AUTH_SOCK', 'GIT_AUTHOR_NAME', 'GITHUB_TOKEN']
  for (const name of names) vi.stubEnv(name, `of ${name}`)
  writeFileSync(join(root, '.git/hooks/pre-commit'), '#!/bin/sh\nenv\n', { mode: 0o755 })
  const { text } = await agreed('commit --allow-empty -m Second')
  expect(names.map(name => text.includes(`${name}=of`))).toEqual([true, true, false])
  expect(own('log', '-1', '--format=%an').trim()).toBe('of GIT_AUTHOR_NAME')
  const input = { program: 'node', args: ['-p', 'Object.keys(process.env)'], cwd: root }
  const { content } = await provider.execute('terminal_run', input, toolContext({ directories: [root] }))
  expect(names.filter(name => contentToText(content).includes(name))).toEqual([])
})

it('says where the repository of an allowed folder is', async () => {
  mkdirSync(join(root, 'part'))
  const input = { program: 'git', args: ['status'], cwd: join(root, 'part') }
  const allowed = toolContext({ directories: [join(root, 'part')] })
  const elsewhere = `The repository of this folder is elsewhere. Refused: "${root}" is outside the folders this task may use.`
  const { error } = await provider.execute('terminal_run', input, allowed)
  expect(error).toBe(`${elsewhere} List that folder if you need it, and the user is asked.`)
  expect(await provider.foresee('terminal_run', input, toolContext({ directories: ['/none'] }))).toEqual({
    possible: true,
    details: [{ label: 'Note', value: elsewhere }],
  })
})

it('works in a folder that the user allowed by the name of a link', async () => {
  const link = join(temporaryFolder(), 'link')
  symlinkSync(root, link)
  mkdirSync(join(root, 'part'))
  const input = { program: 'git', args: ['add', '.'], cwd: join(link, 'part') }
  const ctx = toolContext({ directories: [link] })
  expect(await provider.foresee('terminal_run', input, ctx)).toMatchObject({ possible: true, details: [] })
  expect(await provider.execute('terminal_run', input, ctx)).toMatchObject({ ok: true })
})

it('joins what others did when it pulls, as the user has set it or else by a merge', async () => {
  const server = join(root, 'server.git')
  own('clone', '-q', '--bare', '.', server)
  own('remote', 'add', 'origin', server)
  own('fetch', '-q')
  const branch = own('branch', '--show-current').trim()
  own('branch', '-qu', `origin/${branch}`)
  const goApart = () => {
    const tree = own('rev-parse', 'HEAD^{tree}').trim()
    const theirs = own('commit-tree', '-p', '@{upstream}', '-m', 'Theirs', tree).trim()
    own('push', '-q', 'origin', `${theirs}:${branch}`)
    own('commit', '-q', '--allow-empty', '-m', 'Ours')
  }
  const parents = () => own('log', '-1', '--format=%P').trim().split(' ').length
  goApart()
  expect((await git('pull')).text).toContain('[exit code 0]')
  expect(parents()).toBe(2)
  // What is only usual here isn't shown as if it were set.
  expect((await git('config --get pull.rebase')).text).toContain('[exit code 1]')
  own('config', 'pull.ff', 'only')
  goApart()
  expect((await git('pull')).text).toContain('Not possible to fast-forward')
  own('config', '--unset', 'pull.ff')
  own('config', 'pull.rebase', 'true')
  expect((await git('pull')).text).toContain('[exit code 0]')
  expect(parents()).toBe(1)
})

it('takes a commit for done that had nothing to hold, and for failed one that a hook refused', async () => {
  expect(await git('commit -qm Same')).toMatchObject({
    ok: true,
    text: expect.stringContaining('[exit code 1]'),
  })
  writeFileSync(join(root, 'new.txt'), 'new\n')
  expect((await git('commit -am New')).ok).toBe(false)
  own('add', '.')
  writeFileSync(join(root, '.git/hooks/pre-commit'), '#!/bin/sh\nexit 1\n', { mode: 0o755 })
  expect((await agreed('commit -m New')).ok).toBe(false)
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

it('runs no program of the project, also where the user’s search path names a folder of each project', async () => {
  const programs = join(root, 'node_modules/.bin')
  mkdirSync(programs, { recursive: true })
  for (const name of ['git', 'ssh'])
    writeFileSync(join(programs, name), '#!/bin/sh\n:>ran\n', { mode: 0o755 })
  vi.stubEnv('SHELL', '/none')
  vi.stubEnv('PATH', `./node_modules/.bin:${process.env.PATH}`)
  vi.stubEnv('GIT_SSH_COMMAND', undefined)
  expect((await agreed('fetch git@127.0.0.1:1/x')).text).toContain('Could not read from remote')
  expect(existsSync(join(root, 'ran'))).toBe(false)
})

it.each([
  ['clean -fdx', ['2 files that git doesn’t know'], 'build/ (1 file)\nnotes.txt'],
  ['reset --hard', ['1 file with changes that git doesn’t keep'], 'a.txt'],
  ['checkout .', ['1 file with changes that git doesn’t keep'], 'a.txt'],
])('names what "git %s" takes away, and keeps it for the user', async (line, labels, names) => {
  const earlier = new EarlierFiles(join(temporaryFolder(), 'kept'))
  provider = new TerminalProvider({ earlier })
  const mine = { 'a.txt': 'mine\n', 'notes.txt': 'call Ben\n', 'build/out.txt': 'made\n' }
  mkdirSync(join(root, 'build'))
  for (const [name, text] of Object.entries(mine)) writeFileSync(join(root, name), text)

  const { details, seen, ok } = await agreed(line)
  expect([details.map(({ label }) => label), details[0]?.value]).toEqual([
    [...labels, 'Can be put back for a month'],
    names,
  ])
  expect(seen).toMatchObject({ action: { reversible: true } })
  expect(ok).toBe(true)
  const holds = () => Object.keys(mine).map(name => existsSync(join(root, name)) && own('hash-object', name))
  const after = holds()
  await earlier.putBack('call')
  expect(holds()).not.toEqual(after)
  for (const [name, text] of Object.entries(mine)) expect(readFileSync(join(root, name), 'utf8')).toBe(text)
})

it('keeps a link in whose place git puts a file again', async () => {
  const earlier = new EarlierFiles(join(temporaryFolder(), 'kept'))
  provider = new TerminalProvider({ earlier })
  rmSync(join(root, 'a.txt'))
  symlinkSync('elsewhere', join(root, 'a.txt'))
  expect(await agreed('checkout .')).toMatchObject({ ok: true })
  expect(await earlier.putBack('call')).toMatchObject({ isBack: true, canUndo: true })
  expect(readlinkSync(join(root, 'a.txt'))).toBe('elsewhere')
})
