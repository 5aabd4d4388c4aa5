import { execFileSync } from 'node:child_process'
import { mkdirSync, realpathSync, writeFileSync } from 'node:fs'
import { dirname, join, relative } from 'node:path'
import { programOnPath } from '@velmora/ground'
import { temporaryFolder } from '@velmora/ground/testing'
import { beforeEach, expect, it } from 'vitest'
import { prepareGit } from './prepareGit.ts'

const NEW = ['build/', 'fresh.txt', 'my "list".txt']
const ALL_CHANGED = ['noted.txt', 'plan.txt']

let root = ''
const git = (...args: string[]) => execFileSync('git', args, { cwd: root, stdio: 'pipe' })
const put = (files: Readonly<Record<string, string>>) => {
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, name)), { recursive: true })
    writeFileSync(join(root, name), text)
  }
}

beforeEach(() => {
  root = realpathSync(temporaryFolder())
  git('init', '-qb', 'main')
  git('config', 'user.name', 'Ana')
  git('config', 'user.email', 'ana@example.com')
  const commit = (message: string) => {
    git('add', '.')
    git('commit', '-qm', message)
  }
  put({ 'plan.txt': 'one', 'noted.txt': 'one', '.gitignore': '*.log' })
  commit('First')
  git('checkout', '-qb', 'theirs')
  put({ 'fresh.txt': 'theirs' })
  commit('Second')
  git('checkout', '-q', 'main')
  put({
    'plan.txt': 'two',
    'noted.txt': 'two',
    'fresh.txt': 'mine',
    'my "list".txt': '',
    'a.log': '',
    'build/x': '',
  })
  git('add', 'noted.txt')
})

it.each([
  ['clean -fdx', ['a.log', ...NEW], []],
  ['clean -fd', NEW, []],
  ['clean -f build', ['build/'], []],
  ['clean -fX', ['a.log'], []],
  ['reset --hard', [], ALL_CHANGED],
  // It writes over a file that only the other branch knows.
  ['reset --hard theirs', ['fresh.txt'], ALL_CHANGED],
  ['checkout theirs -- .', ['fresh.txt'], ALL_CHANGED],
  ['checkout .', [], ['plan.txt']],
  ['restore .', [], ['plan.txt']],
  ['restore noted.txt', [], []],
  ['switch -f theirs', ['fresh.txt'], ALL_CHANGED],
])('tells what "git %s" takes away', async (line, unknown, changed) => {
  expect(await droppedBy(line)).toEqual({ unknown, changed })
})

it.each([
  ['-fd', []],
  ['-ffd', ['inner/']],
  ['--force -d --force', ['inner/']],
])('tells of a repository in the folder what "git clean %s" does with it', async (options, dropped) => {
  execFileSync('git', ['init', '-q', join(root, 'inner')])
  expect(await droppedBy(`clean ${options} inner`)).toEqual({ unknown: dropped, changed: [] })
})

it.each(['checkout theirs', 'restore --staged .', 'clean -nd', 'commit -m x', 'branch -D theirs'])(
  'tells nothing of "git %s", which takes no file away',
  async line => expect(await droppedBy(line)).toBeUndefined(),
)

async function droppedBy(line: string) {
  const file = (await programOnPath('git')) ?? ''
  const command = { file, args: line.split(' '), cwd: root, env: process.env }
  const prepared = await prepareGit({ ...command, refusalOf: async () => undefined })
  if (!prepared.ok) throw new Error(prepared.error)
  const named = (places: readonly string[]) =>
    places.map(place => relative(root, place) + (place.endsWith('/') ? '/' : '')).sort()
  return prepared.drops && { unknown: named(prepared.drops.unknown), changed: named(prepared.drops.changed) }
}
