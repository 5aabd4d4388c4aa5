import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test } from 'vitest'
import { detectTasks } from './detectTasks.ts'

async function tasksOf(files: Readonly<Record<string, string>>) {
  const folder = temporaryFolder()
  for (const [name, text] of Object.entries(files)) writeFileSync(join(folder, name), text)
  return (await detectTasks(folder)).map(({ id, command, kind }) => [id, command, kind])
}

const scripts = {
  'test:unit': '',
  start: '',
  build: '',
  'dev:api': '',
  typecheck: '',
  startup: '',
  deploy: '',
}

test('scripts run with the manager whose lock file is there', async () => {
  const manifest = JSON.stringify({ scripts })
  expect(await tasksOf({ 'package.json': manifest })).toEqual([
    ['npm:test:unit', 'npm run test:unit', 'test'],
    ['npm:start', 'npm start', 'run'],
    ['npm:build', 'npm run build', 'build'],
    ['npm:dev:api', 'npm run dev:api', 'dev'],
    ['npm:typecheck', 'npm run typecheck', 'lint'],
    ['npm:startup', 'npm run startup', 'run'],
    ['npm:deploy', 'npm run deploy', 'script'],
  ])
  const yarn = await tasksOf({ 'package.json': '{"scripts":{"build":""}}', 'yarn.lock': '' })
  expect(yarn).toEqual([['npm:build', 'yarn build', 'build']])
})

test('other projects offer what is usual for them', async () => {
  expect(await tasksOf({ 'main.py': '' })).toEqual([])
  expect(await tasksOf({ 'main.py': '', 'requirements.txt': '' })).toEqual([
    ['py:main', 'python main.py', 'run'],
  ])
  const Makefile = '.PHONY: all\nall: x\ntest:\n\techo a:b\nbuild-docs:\nCC:=gcc\n'
  expect(await tasksOf({ Makefile, 'go.mod': '', 'compose.yaml': '' })).toEqual([
    ['go:test', 'go test ./...', 'test'],
    ['go:run', 'go run .', 'run'],
    ['make:all', 'make all', 'script'],
    ['make:test', 'make test', 'test'],
    ['make:build-docs', 'make build-docs', 'build'],
    ['docker:up', 'docker compose up', 'dev'],
  ])
})

test('a broken manifest offers nothing', async () => {
  expect(await tasksOf({ 'package.json': '{"scripts": [' })).toEqual([])
  expect(await tasksOf({ 'package.json': '{"scripts": ["a"]}' })).toEqual([])
})

test.skipIf(process.platform === 'win32')('files that never end are left alone', async () => {
  const folder = temporaryFolder()
  execFileSync('mkfifo', ['package.json', 'Makefile'], { cwd: folder })
  expect(await detectTasks(folder)).toEqual([])
})
