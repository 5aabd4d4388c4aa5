import { Text } from '@codemirror/state'
import { expect, test, vi } from 'vitest'
import { CLAUDE, LOCAL_MODEL } from '../testing/codeProject.ts'
import { createEditorState } from './editor/createEditorState.ts'
import { indentationIn, usualIndentation } from './editor/indentation.ts'
import { languageFor } from './editor/languageFor.ts'
import { newLine } from './editor/newLine.ts'
import { placeIn, rankFiles } from './panels/rankFiles.ts'
import { runCommandFor } from './panels/runCommandFor.ts'
import { keepOrReplace } from './useCodeModels.ts'
import { oneAtATime } from './useEvery.ts'

test.each([
  ['A.TS', 'TypeScript', true],
  ['a.less', 'LESS', true],
  ['run.sh', 'Shell', false],
  ['Makefile', 'Plain text', false],
  ['.gitignore', 'GITIGNORE', false],
])('%s is %s', (name, label, hasGrammar) => {
  const language = languageFor(name)
  expect(language.label).toBe(label)
  expect(language.support !== null).toBe(hasGrammar)
})

test.each([
  ['a.ts', 'a\n  b\n    c\nd\n  e', '  ', 4],
  ['a.ts', '/*\n * a\n */\na\n    b\n', '    ', 4],
  ['a.ts', 'a "\t"\n    b', '    ', 4],
  ['a.c', '/* a\n   b */\nf()\n{\n\tif (a)\n\t\tb();\n}', '\t', 4],
  ['a.c', 'f()\n{\n  a\n    b\n      c\n\td\n\t  e\n  a\n', '  ', 8],
  ['a.py', 'a', '    ', 4],
  ['Makefile', 'all: a b', '\t', 4],
  ['a.go', 'package a', '\t', 4],
  ['a.json', '{}', '  ', 4],
])('in %s, %j is indented by %j, with tabs of %i columns', (name, text, unit, tabSize) => {
  const shown = indentationIn(Text.of(text.split('\n')), name)
  expect(shown ?? usualIndentation(name)).toMatchObject({ unit, tabSize })
})

test.each([
  ['const a = 1|const b = 2\n', 'const a = 1\nconst b = 2\n'],
  ['function f() {\n  a()|b()\n}\n', 'function f() {\n  a()\n  b()\n}\n'],
  ['let a = b + |c\n', 'let a = b + \n  c\n'],
  ['f({|})\n', 'f({\n  \n})\n'],
  ['a\n  .b()|\n  .c()\n', 'a\n  .b()\n  \n  .c()\n'],
  ['const a = `\n    b|\n`\n', 'const a = `\n    b\n    \n`\n'],
  ['a:\n  - b:|\n', 'a:\n  - b:\n      \n', 'a.yml'],
  ['select a\n    from b|', 'select a\n    from b\n    ', 'a.sql'],
  ['select a\n    from b;|', 'select a\n    from b;\n', 'a.sql'],
  ['a = <b>\n  <c>|</c>\n</b>', 'a = <b>\n  <c>\n    \n  </c>\n</b>', 'a.tsx'],
  ['<a>\n\t<b>|</b>\n</a>', '<a>\n\t<b>\n\t\t\n\t</b>\n</a>', 'a.html'],
  ['f() {\n  |a()\n}', 'f() {\n\n  a()\n}'],
  ['func f() {\n\tg("(%d",|)\n}\n', 'func f() {\n\tg("(%d",\n\t\t)\n}\n', 'a.go'],
  [
    'f()\n{\n  if (a)\n    {\n      if (b)|\n\tc;\n    }\n  d;\n}\n',
    'f()\n{\n  if (a)\n    {\n      if (b)\n\t\n\tc;\n    }\n  d;\n}\n',
    'a.c',
  ],
])('a line broken at the bar in %j', (text, broken, name = 'a.ts') => {
  const at = text.indexOf('|')
  const callbacks = { onUpdate() {}, onSave() {}, onInlineEdit() {}, onAddToChat() {} }
  const completion = { complete: async () => '', completionOn: () => false, mayFind: async () => true }
  const made = createEditorState(Text.of(text.replace('|', '').split('\n')), name, {
    ...callbacks,
    ...completion,
  })
  let state = made.update({ selection: { anchor: at } }).state
  newLine({ state, dispatch: change => (state = change.state) })
  expect(state.doc.toString()).toBe(broken)
})

test.each([
  ['src/app.py', 'linux', 'python "src/app.py"'],
  ['a b.MTS', 'linux', 'npx --yes tsx "a b.MTS"'],
  ['a$(touch x)`y`\\.js', 'linux', 'node "a\\$(touch x)\\`y\\`\\\\.js"'],
  ['-c.py', 'linux', 'python "./-c.py"'],
  ['a$b.js', 'win32', 'node "a$b.js"'],
  ['README.md', 'linux', null],
])('%s runs with the right command on %s', (path, platform, command) => {
  expect(runCommandFor(path, platform)).toBe(command)
})

test('files are found by their names first', () => {
  const files = ['fare/index.ts', 'src/fare.test.ts', 'src/fare.ts', 'src/other.ts']
  expect(rankFiles(files, 'fare')).toEqual(['src/fare.ts', 'src/fare.test.ts', 'fare/index.ts'])
  expect(rankFiles(files, ' ')).toEqual(files)
  expect(rankFiles(files, 'src other')).toEqual(['src/other.ts'])
})

test('a path that is written as it is comes first', () => {
  const files = [
    'kernel/sched/core_sched.c',
    'kernel/sched/core.c',
    'tools/kernel/sched/core.c',
    'core.c/a.c',
  ]
  for (const query of ['kernel/sched/core.c', './kernel/sched/core.c ', 'sched/core.c', 'core.c'])
    expect(rankFiles(files, query)[0]).toBe('kernel/sched/core.c')
})

test.each([
  ['kernel/fork.c:120', { name: 'kernel/fork.c', line: 120 }],
  ['fork.c:120:5:', { name: 'fork.c', line: 120 }],
  ['fork 12', { name: 'fork 12' }],
  ['fork.c:', { name: 'fork.c:' }],
])('%s means that place', (query, place) => {
  expect(placeIn(query)).toEqual(place)
})

test('a model on this computer never gives way to one elsewhere', () => {
  const gone = { ...LOCAL_MODEL, available: false }
  const other = { ...LOCAL_MODEL, key: 'local:b:q4', coding: false }
  expect(keepOrReplace([gone, CLAUDE], gone.key)).toBe(gone.key)
  expect(keepOrReplace([gone, other, CLAUDE], gone.key)).toBe(other.key)
  expect(keepOrReplace([other, LOCAL_MODEL, CLAUDE], '')).toBe(LOCAL_MODEL.key)
  expect(keepOrReplace([CLAUDE], '')).toBe(CLAUDE.key)
})

test('a look that lasts is not begun again, and a failed one is', async () => {
  const failure = Promise.reject(new Error('The drive is gone.'))
  const look = vi.fn(() => failure)
  const next = oneAtATime(look)
  next()
  next()
  expect(look).toHaveBeenCalledTimes(1)
  await failure.catch(() => {})
  next()
  expect(look).toHaveBeenCalledTimes(2)
})
