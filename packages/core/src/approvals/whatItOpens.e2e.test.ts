import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import type { JsonRecord } from '@velmora/ground/json'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { call, finish } from '../engine/testing/openEngine.ts'
import { testEngine } from '../engine/testing/testEngine.ts'
import { testTool } from '../testing/testTools.ts'
import { FilesProvider } from '../tools/builtin/files/FilesProvider.ts'
import { TerminalProvider } from '../tools/builtin/terminal/TerminalProvider.ts'
import type { ActionClass, TargetKind } from '../types/action.ts'
import { openedBy } from './openedBy.ts'

type Step = readonly [tool: string, input: JsonRecord]

/** What a tool of another family does at its target. */
const use = (kind: TargetKind, value: string) => (action: ActionClass) =>
  [`${action}_${kind}`, { value }] as const
const [site, program] = [use('url', 'https://example.com/a'), use('app', 'notepad.exe')]
const TOOLS = (['observe', 'input', 'communicate'] as const).flatMap(action =>
  (['url', 'app'] as const).map(kind => {
    const value = kind === 'url' ? 'https://example.com/a' : 'notepad.exe'
    return testTool(`${action}_${kind}`, { class: action, action: { targets: [{ kind, value }] } })
  }),
)

const read = (path: string): Step => ['files_read', { path }]
const list = (path: string): Step => ['files_list', { path }]
const write = (path: string, mode = 'create'): Step => ['files_write', { path, content: 'text', mode }]
const git = (cwd: string, ...args: readonly string[]): Step => [
  'terminal_run',
  { program: 'git', args: [...args], cwd },
]

function workplace() {
  const root = temporaryFolder()
  for (const folder of ['diary/2026', 'letters']) mkdirSync(join(root, folder), { recursive: true })
  for (const file of ['diary/1.txt', 'diary/2.txt', 'diary/2026/3.txt', 'letters/a.txt'])
    writeFileSync(join(root, file), 'text')
  execFileSync('git', ['init', '-q'], { cwd: join(root, 'diary') })
  return root
}

/** Paths in the input are meant below the test's own folder. */
function stepIn(root: string, [tool, input]: Step) {
  const at = (name: 'path' | 'cwd') =>
    typeof input[name] === 'string' && { [name]: join(root, input[name] as string) }
  return call(tool, { ...input, ...at('path'), ...at('cwd') })
}

/** Plays the steps in one task and approves all before the last. Gives the last question, if the last step had one. */
async function ask(steps: readonly Step[], { folder = false } = {}) {
  const root = workplace()
  const { engine } = await testEngine({
    script: [...steps.map(step => stepIn(root, step)), { text: 'Stop.' }],
    tools: TOOLS,
    providers: [new FilesProvider(), new TerminalProvider()],
  })
  const { id } = engine.createTask({ intent: 'Do it' })
  for (;;) {
    await engine.idle()
    const [asked] = engine.listPendingApprovals()
    const calls = engine.getTaskDetail(id)?.toolCalls ?? []
    if (!asked || calls.length === steps.length) return asked
    engine.decideApproval(asked.id, 'approve', { kind: 'local' }, { folder })
  }
}

const FILE = 'Approving also lets Velmora read this file without asking, in this conversation.'
const FOLDER =
  'Approving also lets Velmora read everything in this folder without asking, in this conversation.'

it.each<[opens: string | undefined, asked: Step, unasked: readonly Step[], stillAsked: readonly Step[]]>([
  [FILE, read('diary/1.txt'), [read('diary/1.txt')], [read('diary/2.txt'), write('diary/1.txt', 'append')]],
  [FILE, write('letters/b.txt'), [read('letters/b.txt')], [read('letters/a.txt'), write('letters/c.txt')]],
  [FILE, write('letters/a.txt'), [read('letters/a.txt')], [write('letters/a.txt', 'overwrite')]],
  [
    FOLDER,
    list('diary'),
    [read('diary/1.txt'), read('diary/2026/3.txt'), git('diary', 'status')],
    [write('diary/4.txt'), ['files_delete', { path: 'diary/1.txt' }], read('letters/a.txt')],
  ],
  // A folder also where the agent took it for a file.
  [FOLDER, read('diary'), [read('diary/1.txt')], [read('letters/a.txt')]],
  [FOLDER, git('diary', 'add', '.'), [read('diary/1.txt')], [git('diary', 'commit', '-m', 'x')]],
  [
    'Approving also lets Velmora read, click and type on example.com without asking, in this conversation.',
    site('observe'),
    [site('observe'), site('input')],
    [site('communicate')],
  ],
  [
    'Approving also lets Velmora look, click and type in notepad.exe without asking, in this conversation.',
    program('observe'),
    [program('observe'), program('input')],
    [program('communicate')],
  ],
])('%s %j', async (opens, asked, unasked, stillAsked) => {
  expect(openedBy((await ask([asked]))?.grantTargets ?? [])).toBe(opens)
  for (const next of unasked) expect(await ask([asked, next])).toBeUndefined()
  for (const next of stillAsked) expect(await ask([asked, next])).toBeDefined()
})

it.each([
  ['letters/3.txt', 'is written'],
  ['letters/old/3.txt', 'is asked about, with its new folder'],
  ['letters/3.js', 'is asked about'],
  ['letters/away/3.txt', 'is asked about'],
  ['diary/3.txt', 'is asked about'],
])('after “Allow new files in letters”, %s %s', async (path, outcome) => {
  const root = workplace()
  mkdirSync(join(root, 'letters/sent'))
  symlinkSync('sent', join(root, 'letters/away'))
  const steps = [write('letters/1.txt'), write('letters/2.txt'), write(path)]
  const { engine } = await testEngine({
    script: [...steps.map(step => stepIn(root, step)), { text: 'Stop.' }],
    providers: [new FilesProvider()],
  })
  engine.createTask({ intent: 'Write them' })
  for (const offered of [undefined, { kind: 'path', value: join(root, 'letters'), forNewTexts: true }]) {
    await engine.idle()
    const [asked] = engine.listPendingApprovals()
    expect(asked?.folder).toEqual(offered)
    engine.decideApproval(asked?.id ?? '', 'approve', { kind: 'local' }, { folder: true })
  }
  await engine.idle()
  const [asked] = engine.listPendingApprovals()
  expect(asked === undefined).toBe(outcome === 'is written')
  expect(existsSync(join(root, path))).toBe(outcome === 'is written')
  if (outcome.endsWith('folder'))
    expect(asked?.details).toEqual([{ label: 'New folder', value: join(root, 'letters/old') }])
})

it('asks two questions about thirty new files in a new folder, and none in the reply', async () => {
  const root = temporaryFolder()
  const card = (index: number) => write(`Flashcards/${index}.md`)
  const all = Array.from({ length: 30 }, (_, index) => stepIn(root, card(index)))
  const { engine } = await testEngine({
    script: [...all, finish('Done.'), stepIn(root, card(30)), finish('Done.')],
    providers: [new FilesProvider()],
  })
  const { id } = engine.createTask({ intent: 'Make 30 flashcards' })
  let questions = 0
  for (await engine.idle(); engine.listPendingApprovals()[0]; await engine.idle()) {
    questions++
    const [asked] = engine.listPendingApprovals()
    engine.decideApproval(asked?.id ?? '', 'approve', { kind: 'local' }, { folder: true })
  }
  expect(questions).toBe(2)
  engine.createTask({ intent: 'One more', follows: id })
  await engine.idle()
  expect(readdirSync(join(root, 'Flashcards'))).toHaveLength(31)
})
