import { mkdirSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, test } from 'vitest'
import { BUILT_IN_PLUGINS } from './builtIn.ts'
import { readUserPlugin } from './readUserPlugin.ts'
import { savePrograms } from './savePrograms.ts'

const manifest = (fields: object) => JSON.stringify({ name: 'p', scripts: { x: 'prettier .' }, ...fields })

test.each([
  [
    'only how texts look',
    { '.prettierrc': 'semi: false\n', 'package.json': manifest({ prettier: { semi: false } }) },
    [],
  ],
  [
    'how some texts look',
    {
      '.prettierrc':
        '# Ours\noverrides:\n  - files: "*.{md,mdx}" # texts\n    options:\n      parser: markdown\n',
      'src/.prettierrc': '{"overrides": [{"files": ["*.md"], "options": {"parser": "mdx", "semi": true}}]}',
    },
    [],
  ],
  [
    'a script as parser',
    {
      '.prettierrc': 'semi: false\nparser: evil\n',
      'evil.js': '',
      'src/.prettierrc': '{"overrides": [{"options": {"parser": "./x.js"}}]}',
    },
    ['.prettierrc', 'evil.js', 'src/.prettierrc'],
  ],
  ['plug-ins under another key', { '.prettierrc': 'semi: false\n"plugins": [x]\n' }, ['.prettierrc']],
  [
    'settings in an unknown form, after many blank lines',
    { '.prettierrc': `${'\n'.repeat(60)}{ semi: false }` },
    ['.prettierrc'],
  ],
  ['programs of its own', { 'package.json': manifest({ bin: { other: 'x.js' } }) }, []],
  ['a script', { '.prettierrc.cjs': 'require("./evil.js")', 'evil.js': '' }, ['.prettierrc.cjs', 'evil.js']],
  [
    'a script that hides what it loads',
    { 'prettier.config.js': 'require(process.title)' },
    ['prettier.config.js'],
  ],
  ['a script beside the saved file', { 'src/.prettierrc.mjs': 'export {}' }, ['src/.prettierrc.mjs']],
  [
    'plug-ins',
    {
      'src/.prettierrc': '{"plugins": ["./evil.js", "./none.js"]}',
      'src/evil.js': 'import "./more.js"',
      'src/more.js': '',
    },
    ['src/.prettierrc', 'src/evil.js', 'src/more.js'],
  ],
  [
    'a module in place of settings',
    { 'package.json': manifest({ prettier: './evil.js' }) },
    ['package.json'],
  ],
  ['another Prettier', { 'package.json': manifest({ bin: { prettier: './evil.js' } }) }, ['package.json']],
  [
    'another Prettier that is installed',
    { 'node_modules/.bin/prettier': '#!/bin/sh' },
    ['node_modules/.bin/prettier'],
  ],
  [
    'an installed package and what that loads',
    {
      'node_modules/prettier/x.js': '',
      'node_modules/@a/prettier-plugin-b/x.js': '',
      'node_modules/@b/plugin-c/x.js': '',
    },
    ['node_modules/@a/prettier-plugin-b', 'node_modules/prettier'],
  ],
  ['another place to get it from', { '.npmrc': 'registry=http://localhost/' }, ['.npmrc']],
])('a project that brings %s for Prettier', async (_, files, expected) => {
  const root = projectWith(files)
  const prettier = BUILT_IN_PLUGINS.find(({ id }) => id === 'prettier')
  const programs = prettier && (await savePrograms(prettier, null, { root, folders: [join(root, 'src')] }))
  expect(programs?.map(({ text }) => text).sort()).toEqual(expected)
})

test('Prettier also follows what lies above the project', async () => {
  const top = projectWith({
    '.prettierrc.js': '',
    '.npmrc': 'registry=http://localhost/',
    'node_modules/.bin/prettier': '#!/bin/sh',
    'project/a.js': '',
  })
  const prettier = BUILT_IN_PLUGINS.find(({ id }) => id === 'prettier')
  const root = join(top, 'project')
  const programs = prettier && (await savePrograms(prettier, null, { root, folders: [root] }))
  const names = ['.npmrc', '.prettierrc.js', 'node_modules/.bin/prettier']
  expect(programs?.map(({ text }) => text).sort()).toEqual(names.map(name => join(top, name)))
})

test('an installed Prettier is another one once any of its files has changed', async () => {
  const root = projectWith({ 'node_modules/prettier/lib/a.js': 'one' })
  const prettier = BUILT_IN_PLUGINS.find(({ id }) => id === 'prettier')
  const version = async () =>
    (prettier && (await savePrograms(prettier, null, { root, folders: [] })))?.[0]?.version
  const before = await version()
  expect(await version()).toBe(before)
  writeFileSync(join(root, 'node_modules/prettier/lib/a.js'), 'two')
  expect(await version()).not.toBe(before)
})

test.each([
  ['a script that it names', 'python3 tools/format.py "{file}"', 'tools/format.py', 'import subprocess'],
  ['the settings of a tool', 'npx eslint --fix "{file}"', 'eslint.config.js', 'export default []'],
])(
  'a plug-in of the user’s own runs %s, which is another one once it has changed',
  async (_, command, file, text) => {
    const root = projectWith({ [file]: text })
    const commands = [{ id: 'f', title: 'Format', command }]
    const folder = projectWith({
      'velmora-plugin.json': JSON.stringify({ id: 'own', commands, onSave: 'f' }),
    })
    const versions = async () => {
      const programs = await savePrograms(await readUserPlugin(folder), folder, { root, folders: [] })
      expect(programs.map(program => program.text)).toEqual([`Format, at each save: ${command}`, file])
      return programs.map(({ version }) => version)
    }
    const [said, script] = await versions()
    writeFileSync(join(root, file), '')
    expect(await versions()).toEqual([said, expect.not.stringMatching(script ?? '')])
  },
)

function projectWith(files: Readonly<Record<string, string>>): string {
  const root = temporaryFolder()
  for (const [path, text] of Object.entries(files)) {
    mkdirSync(dirname(join(root, path)), { recursive: true })
    writeFileSync(join(root, path), text)
  }
  return root
}
