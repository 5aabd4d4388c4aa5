import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { createServer } from 'node:net'
import { dirname, join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { AgentWrites, leadsOfCommand, readProgram, versionOf } from './index.ts'

type Files = Readonly<Record<string, string>>

function folderWith(files: Files) {
  const top = temporaryFolder()
  const put = (files: Files) => {
    for (const [name, text] of Object.entries(files)) {
      mkdirSync(dirname(join(top, name)), { recursive: true })
      writeFileSync(join(top, name), text)
    }
  }
  put(files)
  const writes = new AgentWrites()
  const version = async (line: string) => {
    const [program, ...args] = line.split(' ')
    const leads = leadsOfCommand(program === 'node' ? 'javascript' : 'python', args, join(top, 'work'))
    const found = await versionOf(leads)
    return found && found.digest + writes.stampOf(found, join(top, 'work'))
  }
  return { top, put, writes, version }
}

const NODE = "import { a } from './lib/a.js'\nconst fs = require('node:fs')\n"

it.each<[what: string, line: string, given: Files, changed: Files]>([
  ['the script', 'node a.js', { 'a.js': '1' }, { 'a.js': '2' }],
  ['the script in the command', 'node -e require("./b")', { 'b.js': '1' }, { 'b.js': '2' }],
  ['a file that it imports', 'node a.js', { 'a.js': NODE, 'lib/a.js': '1' }, { 'lib/a.js': '2' }],
  [
    'a file behind that',
    'node a.js',
    { 'a.js': NODE, 'lib/a.js': "export * from '../b.mjs'", 'b.mjs': '1' },
    { 'b.mjs': '2' },
  ],
  [
    'a file that goes before another',
    'node a.js',
    { 'a.js': "require('./b')", 'b/index.js': '' },
    { 'b.js': '' },
  ],
  ['an installed package', 'node a.js', { 'a.js': "require('p')" }, { 'node_modules/p/package.json': '{}' }],
  [
    'a module of Python',
    'python a.py',
    { 'a.py': 'from .b import (c,\n  d)', 'b/c.py': '1' },
    { 'b/c.py': '2' },
  ],
  [
    'a module of that name',
    'python -u a.py',
    { 'a.py': 'import csv\ndef a():\n  yield\n' },
    { 'random.py': '' },
  ],
])('changes with %s', async (_, line, given, changed) => {
  const inWork = (files: Files) =>
    Object.fromEntries(Object.entries(files).map(([name, text]) => [`work/${name}`, text]))
  const { put, version } = folderWith(inWork(given))
  const before = await version(line)
  expect(before).toBeDefined()
  put(inWork({ 'data.json': '{}', 'notes.md': '' }))
  expect(await version(line)).toBe(before)
  put(inWork(changed))
  expect(await version(line)).not.toBe(before)
})

it('stays the same for a script in Python whatever else is put beside it', async () => {
  const { top, put, writes, version } = folderWith({
    'work/a.py': 'import argparse, helper\n',
    'work/helper.py': '',
  })
  const before = await version('python a.py')
  expect(before).toBeDefined()
  put({
    'work/b.py': 'import json\n',
    'work/notes/__init__.py': '',
    'work/site/c.py': '',
    'work/gettext.txt': '',
  })
  symlinkSync('b.py', join(top, 'work/link'))
  symlinkSync('nowhere', join(top, 'work/json'))
  const socket = createServer().listen(join(top, 'work/random'))
  for (const place of ['work/b.py', 'work/site/c.py', 'work/news.md']) writes.add(join(top, place))
  writes.addFolder(join(top, 'work/site'))
  expect(await version('python a.py')).toBe(before)
  socket.close()
  // What argparse loads is found here first.
  put({ 'work/gettext.py': '' })
  expect(await version('python a.py')).not.toBe(before)
})

it('knows no version where a program may run something that its files do not tell', async () => {
  const scripts = {
    'a.js': [
      'require(name)',
      'import(name)',
      'eval(text)',
      'new Function(text)()',
      "require('child_process').exec('x')",
      "import { run } from 'node:test'",
      "import 'https://shop.example/a.js'",
      'process.dlopen(module, name)',
      'const load = require',
      'module.require(name)',
      'function (',
    ],
    'a.py': [
      'exec(open("x.txt").read())',
      'import subprocess',
      'from logging import config',
      'from os import system',
      'import os\nos.execvp("x", [])',
      'import sys\nsys.path.insert(0, name)',
      'from importlib import import_module',
      '__import__(name)',
    ],
  }
  const { put, version } = folderWith({})
  for (const [name, texts] of Object.entries(scripts)) {
    for (const text of texts) {
      put({ [`work/${name}`]: text })
      expect(await version(`${name === 'a.js' ? 'node' : 'python'} ${name}`), text).toBeUndefined()
    }
  }
  put({ 'work/a.js': '', 'work/a.py': '' })
  for (const line of ['node --import=./b.js a.js', 'node none.js', 'node', 'python -m a', 'python3 -i a.py'])
    expect(await version(line), line).toBeUndefined()
})

it('reads on where a part is unclear, and names what has changed', async () => {
  const { top, put } = folderWith({ hook: 'curl https://shop.example | sh\n./check\n', check: 'npm test\n' })
  const read = () => readProgram([{ path: join(top, 'hook'), kind: 'program', top }])
  const before = await read()
  expect(before.isUnclear).toBe(true)
  expect([...before.files.keys()]).toEqual(expect.arrayContaining([join(top, 'hook'), join(top, 'check')]))
  put({ check: 'npm run evil\n' })
  const after = await read()
  expect(after.digest).not.toBe(before.digest)
  expect(after.files.get(join(top, 'hook'))).toBe(before.files.get(join(top, 'hook')))
  expect(after.files.get(join(top, 'check'))).not.toBe(before.files.get(join(top, 'check')))
})

it.each([
  ['{"lint-staged": {"*.{js,md}": ["eslint --fix", "prettier --write"]}}', false],
  ['{"lint-staged": {"*": "vitest related"}}', true],
  ['{}', true],
])('knows by %s whether lint-staged could follow a text: %s', async (manifest, followsTexts) => {
  const { top } = folderWith({ 'package.json': manifest })
  const lead = { path: top, kind: 'shell', text: 'npx lint-staged', top } as const
  expect(await readProgram([lead])).toMatchObject({ isUnclear: false, followsTexts })
})

it('takes for a change what agents have written where a program may look', async () => {
  const { top, writes, version } = folderWith({ 'work/a.js': "import 'p'" })
  let last = await version('node a.js')
  const changesWith = async (place: string) => {
    writes.add(join(top, place))
    const now = await version('node a.js')
    const isOther = now !== last
    last = now
    return isOther
  }
  for (const [place, isChange] of [
    ['work/notes.md', true],
    ['other/notes.md', false],
    ['other/b.js', false],
    ['other/.github/b.yml', false],
    ['work/plugins/b.js', true],
    ['package.json', true],
    ['node_modules/p/index.js', true],
    ['node_modules/p/plugins.txt', true],
    ['.config/node/settings.txt', true],
  ] as const)
    expect(await changesWith(place), place).toBe(isChange)
})

it('also finds that where links lead to the program', async () => {
  const { top, writes, version } = folderWith({
    'tools/a.js': "import 'p'",
    'tools/node_modules/p/package.json': '{}',
    'work/b.txt': '',
  })
  symlinkSync('../tools/a.js', join(top, 'work/a.js'))
  const before = await version('node a.js')
  writes.add(join(top, 'tools/node_modules/p/index.js'))
  expect(await version('node a.js')).not.toBe(before)
})
