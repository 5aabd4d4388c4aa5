import { execFileSync } from 'node:child_process'
import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test } from 'vitest'
import { Workspace } from '../files/Workspace.ts'
import { followCommand } from './followCommand.ts'

const IDENTITY = ['-c', 'user.name=Test', '-c', 'user.email=test@example.com']

function open(files: Readonly<Record<string, string | Buffer>>) {
  const root = temporaryFolder()
  for (const [path, content] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), content)
  }
  const run = (command: string) =>
    execFileSync('/bin/sh', ['-c', command], { cwd: root, stdio: 'pipe' }).toString()
  return { workspace: new Workspace(root), run }
}

test('all that a command does to the texts of a repository is told, and nothing else', async () => {
  const { workspace, run } = open({
    '.gitignore': '.env\n',
    '.env': 'KEY=1\n',
    'clean.txt': 'a\n',
    'typed.txt': 'b\n',
    'dir/gone é.txt': 'c\n',
    'moved.txt': 'd\n',
    'kept.txt': 'e\n',
    'picture.png': Buffer.from([1, 0, 0, 2]),
    'mine.txt': 'f\n',
  })
  run(`git init -q && git add -A && git ${IDENTITY.join(' ')} commit -qm First`)
  run('ln -s /etc/hostname out; echo typed >> typed.txt; echo typed >> kept.txt; git add kept.txt')
  const index = run('git ls-files -s')

  const changes = await followCommand(workspace)
  run('sed -i s/a/A/ clean.txt; sed -i s/b/B/ typed.txt; rm -r dir; mv moved.txt to.txt')
  run('echo x > picture.png; echo y > "new \\"file\\".txt"')
  await workspace.write('mine.txt', 'saved by the user meanwhile\n')
  const told = (await changes()).map(({ path, before, after }) => [path, before, after])
  expect(told.sort()).toEqual([
    ['clean.txt', 'a\n', 'A\n'],
    ['dir/gone é.txt', 'c\n', null],
    ['moved.txt', 'd\n', null],
    ['new "file".txt', null, 'y\n'],
    ['to.txt', null, 'd\n'],
    ['typed.txt', 'b\ntyped\n', 'B\ntyped\n'],
  ])
  expect(run('git ls-files -s')).toBe(index)

  const more = await followCommand(workspace)
  run('rm .gitignore')
  // The file that it hid was there before.
  expect(await more()).toMatchObject([{ path: '.gitignore', before: '.env\n', after: null }])
})

test('nothing is told of a project without git, nor of what was only committed', async () => {
  const { workspace, run } = open({ 'a.txt': 'a\n' })
  const changes = await followCommand(workspace)
  run('echo b > a.txt; git init -q')
  expect(await changes()).toEqual([])
  const commit = await followCommand(workspace)
  run(`git add -A && git ${IDENTITY.join(' ')} commit -qm First`)
  expect(await commit()).toEqual([])
})
