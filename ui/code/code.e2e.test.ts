import { Deferred } from '@velmora/ground'
import type { Locator, Page } from 'playwright-core'
import { describe, expect, vi } from 'vitest'
import type { CodeAiEvent, CodeAnswer, RunEvent } from '../../src/shared/bridge/index.ts'
import type { TestApp } from '../testing/app.ts'
import { isFocused, mayReload } from '../testing/browser.ts'
import { CLAUDE, CodeProject, FERRY_TIMES, LOCAL_MODEL } from '../testing/codeProject.ts'
import { lookAt } from '../testing/lookAt.ts'
import { test } from '../testing/test.ts'

const CODE = { view: 'code' } as const
const CHAT = 'cc_0000000000000001'

const inTree = (page: Page, name: string) => page.locator('.tree').getByRole('button', { name, exact: true })

const editorHasFocus = (page: Page) =>
  expect.poll(() => page.evaluate(() => document.activeElement?.className)).toBe('editor')

type WithoutId<Event> = Event extends unknown ? Omit<Event, 'chatId'> : never

/** Sends what the assistant and the commands would. */
const tellers = ({ send }: TestApp) => ({
  ai: async (...events: readonly WithoutId<CodeAiEvent>[]) => {
    for (const event of events) await send({ type: 'code.ai', event: { chatId: CHAT, ...event } })
  },
  run: async (...events: readonly RunEvent[]) => {
    for (const event of events) await send({ type: 'code.run', event })
  },
})

describe('pictures', () => {
  test.for([
    { name: 'large', width: 1200, height: 800 },
    { name: 'small', width: 880, height: 600 },
  ])('an open project, $name', async ({ name, ...size }, { open }) => {
    const project = new CodeProject(FERRY_TIMES, {
      chat: () => ({ chatId: CHAT }),
      complete: () => ({ text: 'trips.reduce((sum, trip) => sum + fare(trip), 0)' }),
    })
    const app = await open({ route: CODE, answers: project.answers, ...size })
    const { page } = app
    const { ai, run } = tellers(app)
    await page.getByRole('button', { name: 'Collapse the sidebar' }).click()
    await inTree(page, 'src').click()
    await inTree(page, 'test').click()
    await inTree(page, 'fare.ts').click()
    for (const file of ['fare.test.ts', 'server.ts', 'fare.ts']) {
      // There the tree lies over the editor, and makes way for each file.
      if (name === 'small') await page.getByRole('button', { name: 'Files', pressed: false }).click()
      await inTree(page, file).click()
    }
    const editor = page.locator('.cm-content')
    await editor.click()
    await page.keyboard.press('Control+End')
    for (const _ of [1, 2, 3]) await page.keyboard.press('ArrowUp')
    await page.keyboard.press('End')
    await page.keyboard.press('Shift+Home')
    await page.keyboard.type('const total = ')
    await page.clock.runFor(400)
    await page.locator('.cm-ghost').waitFor()

    await run(
      { runId: 'r1', t: 'start', command: 'npm run dev', label: 'dev', cwd: '/' },
      { runId: 'r2', t: 'start', command: 'npm test', label: 'npm test', cwd: '/' },
      {
        runId: 'r2',
        t: 'data',
        data: '\x1b[32m✓\x1b[0m test/stops.test.ts \x1b[2m(8 tests)\x1b[0m\n\x1b[31m✗\x1b[0m test/fare.test.ts \x1b[2m(5 tests, 1 failed)\x1b[0m\n\x1b[31m  charges the night fare after midnight\x1b[0m\n  expected \x1b[32m5.75\x1b[0m, received \x1b[31m4.6\x1b[0m  \x1b[36mtest/fare.test.ts:18\x1b[0m\n\x1b[1mTests  \x1b[31m1 failed\x1b[0m | \x1b[1;32m12 passed\x1b[0m (13)\n',
      },
      { runId: 'r2', t: 'exit', code: 1, ms: 1400 },
    )
    await page.getByRole('button', { name: 'Terminal' }).click()
    await page.getByRole('textbox', { name: 'Message' }).fill('Why does the night fare fail after midnight?')
    await page.keyboard.press('Enter')
    await ai(
      {
        t: 'delta',
        content:
          "`isNight` only knows the last hour before midnight, so 00:30 counts as day. This lets the night run from 23:00 to 05:00:\n\n```ts src/night.ts\nimport { minutes } from './time.ts'\n\nconst START = 23 * 60\nconst END = 5 * 60\n\nexport function isNight(at: string) {\n  const now = minutes(at)\n  return now >= START || now < END\n}\n```\n",
      },
      { t: 'done', ms: 6100, tokens: 250, steps: 0 },
    )
    await page.getByRole('textbox', { name: 'Message' }).fill('Add a test for 04:59 too')
    expect(await lookAt(page, `code-${name}`)).toEqual([])
  })

  test('the agent at work, and a review', async ({ open }) => {
    const before = FERRY_TIMES['src/fare.ts'] ?? ''
    const after = before
      .replace(
        /const BASE.*\nconst PER_ZONE.*/,
        '/** Prices in cents, so that they add up exactly. */\nconst BASE = 240\nconst PER_ZONE = 110',
      )
      .replace(
        'return isNight(departs) ? price * NIGHT : price',
        'return Math.round(isNight(departs) ? price * NIGHT : price)',
      )
      .replace('  const total = trips', '  if (trips.length === 0) return 0\n  const total = trips')
    const project = new CodeProject(FERRY_TIMES, {
      chat: () => ({ chatId: CHAT }),
      models: () => [CLAUDE, LOCAL_MODEL],
    })
    const app = await open({ route: CODE, answers: project.answers })
    const { page } = app
    const { ai } = tellers(app)
    await page.getByRole('button', { name: 'Collapse the sidebar' }).click()
    await inTree(page, 'src').click()
    await inTree(page, 'fare.ts').click()
    await page.getByRole('tab', { name: 'Agent' }).click()
    await page
      .getByRole('textbox', { name: 'Message' })
      .fill('Count prices in cents, and let a day without trips cost nothing.')
    await page.keyboard.press('Enter')
    project.files.set('src/fare.ts', after)
    const step = { state: 'done', path: 'src/fare.ts' } as const
    await ai(
      { t: 'reasoning', content: 'Cents add up exactly.' },
      {
        t: 'tool',
        tool: { ...step, id: 't1', name: 'read_file', title: 'Read src/fare.ts', output: '22 lines' },
      },
      {
        t: 'tool',
        tool: { id: 't2', name: 'search', title: 'Search “fare(”', state: 'done', output: '6 matches' },
      },
      {
        t: 'tool',
        tool: { ...step, id: 't3', name: 'edit_file', title: 'Edit src/fare.ts', output: '+2 lines' },
      },
      { t: 'edit', path: 'src/fare.ts', before, after, replaced: before, version: after },
      {
        t: 'delta',
        content:
          'Prices are whole cents now, and a day without trips costs 0. Next I’d like to run the tests.',
      },
      {
        t: 'tool',
        tool: { id: 't4', name: 'run_command', title: 'Run npm test', state: 'needs_approval', output: null },
      },
    )
    await page.getByRole('button', { name: 'Review' }).click()
    await page.locator('.cm-deletedChunk').first().waitFor()
    expect(await lookAt(page, 'code-review')).toEqual([])
  })
})

test('files are found, typed in, completed, saved and closed from the keyboard', async ({ open }) => {
  const complete = vi.fn(() => ({ text: 'ghost()\n' }))
  const project = new CodeProject({ 'a.ts': 'let a\n', 'src/fare.ts': 'let b\n' }, { complete })
  const { page, bridge } = await open({ route: CODE, answers: project.answers })
  const editor = page.locator('.cm-content')
  const pause = () => page.clock.runFor(400)
  await inTree(page, 'a.ts').waitFor()
  await page.keyboard.press('Control+p')
  await page.keyboard.type('fare')
  await page.getByRole('option', { name: 'fare.ts' }).waitFor()
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'Close src/fare.ts' }).waitFor()
  await editorHasFocus(page)

  await page.keyboard.press('Control+Home')
  await page.keyboard.type('x')
  await pause()
  expect(complete).not.toHaveBeenCalled()
  await page.keyboard.press('End')
  await page.keyboard.type(' = ')
  await pause()
  const ghost = page.locator('.cm-ghost')
  await ghost.waitFor()
  await page.keyboard.press('Escape')
  expect(await ghost.count()).toBe(0)
  await page.keyboard.type('=')
  await pause()
  await ghost.waitFor()
  await page.keyboard.press('Tab')
  await page.keyboard.press('Control+s')
  await expect.poll(() => project.files.get('src/fare.ts')).toBe('xlet b = =ghost()\n')
  const writes = () => bridge.callsOf('code').filter(([operation]) => operation === 'write')
  expect(writes()).toHaveLength(1)

  // An answer that is still on its way belongs to the file that asked.
  await page.keyboard.type('y')
  await inTree(page, 'a.ts').click()
  await editor.getByText('let a').waitFor()
  await pause()
  expect(await ghost.count()).toBe(0)

  await page.getByRole('button', { name: 'Close src/fare.ts' }).click()
  const question = page.getByRole('dialog', { name: 'src/fare.ts has unsaved changes. Close it anyway?' })
  await question.getByRole('button', { name: 'Cancel' }).click()
  await page.getByRole('button', { name: 'Close this folder' }).click()
  await question.getByRole('button', { name: 'Close', exact: true }).click()
  await page.getByRole('heading', { name: 'Build anything' }).waitFor()
  expect(await lookAt(page, 'code-welcome')).toEqual([])
})

test('a list of words that opens leaves the next line alone, until somebody chooses from it', async ({
  open,
}) => {
  const complete = vi.fn(({ prefix }: { readonly prefix: string }) => ({
    text: prefix.endsWith('ghost = val') ? 'ue' : '',
  }))
  const project = new CodeProject({ 'a.py': '' }, { complete })
  const { page } = await open({ route: CODE, answers: project.answers })
  await inTree(page, 'a.py').click()
  await editorHasFocus(page)
  const cases = [
    { typed: 'import sys', keys: ['Enter'], written: 'import sys\n' },
    { typed: 'first = val', keys: ['Tab', 'Enter'], written: 'first = ValueError\n' },
    // As in other editors, the way down leads on from the first one.
    { typed: 'second = val', keys: ['ArrowDown', 'Enter', 'Enter'], written: 'second = eval\n' },
    { typed: 'third = val', keys: ['ArrowDown', 'ArrowUp', 'Tab', 'Enter'], written: 'third = ValueError\n' },
    { typed: 'ghost = val', shows: '.cm-ghost', keys: ['Tab', 'Enter'], written: 'ghost = value\n' },
    // The fields of a snippet come before the list.
    {
      typed: 'whil',
      keys: ['ArrowDown', 'Enter', 'v', 'a', 'l', 'Tab', 'x'],
      written: 'while val:\n    x',
    },
  ]
  for (const { typed, shows = '.cm-tooltip-autocomplete', keys } of cases) {
    await page.keyboard.type(typed)
    // As long as somebody takes to look, the list opens, and the grey text comes.
    await page.clock.runFor(600)
    await page.locator(shows).waitFor()
    for (const key of keys) {
      await page.clock.runFor(600)
      await page.keyboard.press(key)
    }
  }
  await page.keyboard.press('Control+s')
  await expect.poll(() => project.files.get('a.py')).toBe(cases.map(({ written }) => written).join(''))
})

test('a new file is indented as its neighbours are, and Tab goes on within a line', async ({ open }) => {
  const project = new CodeProject({
    'old/a.ts': 'f(() => {\n  a()\n})\n',
    'src/b.ts': 'f(() => {\n\ta()\n})\n',
    'src/new.tsx': '',
    'src/notes.txt': '',
  })
  const { page } = await open({ route: CODE, answers: project.answers })
  await inTree(page, 'src').click()
  for (const [name, typed] of [
    ['new.tsx', 'a\t= 1\n\tb'],
    ['notes.txt', 'a = 1\n  b'],
  ] as const) {
    await inTree(page, name).click()
    await page.getByRole('button', { name: `Close src/${name}` }).waitFor()
    await editorHasFocus(page)
    await page.keyboard.type('a')
    await page.keyboard.press('Tab')
    await page.keyboard.type('= 1\n')
    await page.keyboard.press('Tab')
    await page.keyboard.type('b')
    await page.keyboard.press('Control+s')
    await expect.poll(() => project.files.get(`src/${name}`)).toBe(typed)
  }
})

test('what is quoted within a text in triple quotes stays in it', async ({ open }) => {
  const project = new CodeProject({ 'a.py': '' })
  const { page } = await open({ route: CODE, answers: project.answers })
  await inTree(page, 'a.py').click()
  await editorHasFocus(page)
  const text = `"""Say "yes" or "no".\n\nThen "go"."""\nempty = f''''''\n'''It's\n"so"'''\n`
  for (const part of text.split(/(?<=")/)) {
    await page.keyboard.type(part)
    await page.keyboard.type('"')
    await page.keyboard.press('Backspace')
  }
  await page.keyboard.type('def a():\n"""One.\n\nTwo."""')
  await page.keyboard.press('Control+s')
  const typed = `${text}def a():\n    """One.\n\n    Two."""`
  await expect.poll(() => project.files.get('a.py')).toBe(typed)
})

test.for([
  ['a.html', '<p class="a">One <b>or</b> two</p><p>Three</p>'],
  ['b.html', '</div>'],
  ['a.js', `a = '"' + "'" + \`"\` + f("('x')", 'say "b"', "it's")`],
  ['a.go', 'a := f(`"`, "", `\'`, "", "`")'],
  ['a.tsx', 'const a = <b><>x</> <i.c>y</i.c></b>'],
] as const)('tags and quotes that are typed in full stand once: %s', async ([name, typed], { open }) => {
  const project = new CodeProject({ [name]: '' })
  const { page } = await open({ route: CODE, answers: project.answers })
  await inTree(page, name).click()
  await editorHasFocus(page)
  await page.keyboard.type(typed)
  await page.keyboard.press('Control+s')
  await expect.poll(() => project.files.get(name)).toBe(typed)
})

test('a file opens at its start, and a review at its first change', async ({ open }) => {
  const lines = Array.from({ length: 300 }, (_, at) => `line ${at + 1}`)
  const text = lines.join('\n')
  const project = new CodeProject({ 'a.txt': text, 'b.txt': text }, { chat: () => ({ chatId: CHAT }) })
  const app = await open({ route: CODE, answers: project.answers })
  const { page } = app
  const shows = (line: string) =>
    expect.poll(() => page.locator('.cm-line').getByText(line, { exact: true }).isVisible()).toBe(true)
  await inTree(page, 'a.txt').click()
  await editorHasFocus(page)
  await page.keyboard.press('Control+End')
  await shows('line 300')
  await inTree(page, 'b.txt').click()
  await shows('line 1')

  await page.getByRole('textbox', { name: 'Message' }).fill('Change the middle')
  await page.keyboard.press('Enter')
  const after = text.replace('line 150\n', 'the middle\n')
  project.files.set('b.txt', after)
  await tellers(app).ai({ t: 'edit', path: 'b.txt', before: text, after, replaced: text, version: after })
  await page.getByRole('button', { name: 'Review' }).click()
  await shows('the middle')
})

test('a proposal changes what the user sees, and takes the place of nothing that the model has not read', async ({
  open,
}) => {
  const project = new CodeProject({ 'a.js': 'one\ntwo\nthree\n' }, { chat: () => ({ chatId: CHAT }) })
  const app = await open({ route: CODE, answers: project.answers })
  const { page } = app
  await inTree(page, 'a.js').click()
  await editorHasFocus(page)
  await page.keyboard.type('typed ')
  await page.getByRole('textbox', { name: 'Message' }).fill('Change two')
  await page.keyboard.press('Enter')
  const blocks = [
    '```js a.js\nfour\n```',
    '```js a.js\n<<<<<<< SEARCH\ntwo\n=======\n2\nand a half\n>>>>>>> REPLACE\n```',
  ]
  await tellers(app).ai(
    { t: 'waiting', reason: 'Anthropic answered 529: Overloaded.' },
    { t: 'delta', content: blocks.join('\n\n') },
    { t: 'done', ms: 900, tokens: 40, steps: 1 },
  )
  const apply = page.getByRole('button', { name: 'Apply' })
  await apply.first().click()
  await page.getByText("The AI hasn't seen all of a.js").waitFor()
  await apply.last().click()
  await expect.poll(() => page.locator('.review-bar').textContent()).toContain('+2 −1')
  expect(await lookAt(page, 'code-proposal')).toEqual([])
  await page.getByRole('button', { name: 'Accept all and save' }).click()
  await expect.poll(() => project.files.get('a.js')).toBe('typed one\n2\nand a half\nthree\n')
})

test('a commit message is written where it belongs', async ({ open }) => {
  const project = new CodeProject(
    { 'a.js': 'one\n' },
    {
      git: () => ({ branch: 'main', ahead: 0, behind: 0, changes: [{ path: 'a.js', status: 'modified' }] }),
      commitMessage: () => ({ chatId: CHAT }),
    },
  )
  const app = await open({ route: CODE, answers: project.answers })
  const { page } = app
  await page.getByRole('button', { name: 'Source control' }).click()
  const message = page.getByRole('textbox', { name: 'Commit message' })
  await message.fill('Closes 12')
  await page.getByRole('button', { name: 'Write message' }).click()
  await tellers(app).ai({ t: 'delta', content: 'Count ' }, { t: 'delta', content: 'from one\n' })
  expect(await page.getByRole('button', { name: 'Commit all' }).isDisabled()).toBe(true)
  await tellers(app).ai({ t: 'done', ms: 900, tokens: 4, steps: 1 })
  await page.getByRole('button', { name: 'Write message' }).waitFor()
  expect(await message.inputValue()).toBe('Closes 12\n\nCount from one')
})

test('a search by a regular expression waits until that is known to end', async ({ open }) => {
  const project = new CodeProject(
    { 'a.ts': 'one\n'.repeat(9) },
    {
      tryPattern: ({ pattern }) => {
        if (pattern === 'on+') return null
        throw new Error('That regular expression takes too long.')
      },
    },
  )
  const { page } = await open({ route: CODE, answers: project.answers })
  const found = page.locator('.cm-searchMatch')
  await inTree(page, 'a.ts').click()
  await editorHasFocus(page)
  await page.keyboard.press('Control+f')
  await page.getByRole('checkbox', { name: 'regexp' }).check()
  await page.getByRole('textbox', { name: 'Find' }).pressSequentially('on+')
  await page.keyboard.press('Enter')
  await page.clock.runFor(200)
  await expect.poll(() => found.count()).toBe(9)
  expect(await page.locator('.cm-searchMatch-selected').count()).toBe(1)
  await page.getByRole('textbox', { name: 'Find' }).pressSequentially('$')
  expect(await found.count()).toBe(0)
  await page.clock.runFor(200)
  await page.getByText('That regular expression takes too long.').waitFor()
  expect(await found.count()).toBe(0)
})

test('the keyboard is with the text again after "Go to line"', async ({ open }) => {
  const project = new CodeProject({ 'a.ts': 'one\ntwo\n' })
  const { page } = await open({ route: CODE, answers: project.answers })
  await inTree(page, 'a.ts').click()
  await editorHasFocus(page)
  await page.keyboard.press('Control+Alt+g')
  await page.keyboard.type('2')
  await page.keyboard.press('Enter')
  await page.clock.runFor(50)
  await page.keyboard.type('x')
  await page.keyboard.press('Control+s')
  await expect.poll(() => project.files.get('a.ts')).toBe('one\nxtwo\n')
})

test('the caret stands still while nobody types', async ({ open }) => {
  const project = new CodeProject({ 'a.ts': 'one\n' })
  const { page } = await open({ route: CODE, answers: project.answers })
  const blinks = () =>
    page.locator('.cm-cursorLayer').evaluate(caret => caret.getAnimations().map(({ playState }) => playState))
  await inTree(page, 'a.ts').click()
  await editorHasFocus(page)
  expect(await blinks()).toEqual(['running'])
  await page.clock.runFor(11_000)
  expect(await blinks()).toEqual([])
  await page.keyboard.press('a')
  expect(await blinks()).toEqual(['running'])
})

test('a selection shows in the line of the caret, too', async ({ open }) => {
  const project = new CodeProject({ 'a.ts': '        one' })
  const { page } = await open({ route: CODE, answers: project.answers })
  await inTree(page, 'a.ts').click()
  await editorHasFocus(page)
  const { x, y } = await page.locator('.cm-activeLine').evaluate(line => line.getBoundingClientRect())
  const spaces = () => page.screenshot({ clip: { x: x + 20, y: y + 4, width: 8, height: 8 } })
  const plain = await spaces()
  await page.keyboard.press('Control+a')
  await expect.poll(async () => (await spaces()).equals(plain)).toBe(false)
})

test('typing goes on after a press on a line number', async ({ open }) => {
  const project = new CodeProject({ 'a.ts': 'one' })
  const { page } = await open({ route: CODE, answers: project.answers })
  await inTree(page, 'a.ts').click()
  await editorHasFocus(page)
  await page.locator('.cm-lineNumbers').getByText('1', { exact: true }).click()
  await page.keyboard.type('x')
  await page.keyboard.press('Control+s')
  await expect.poll(() => project.files.get('a.ts')).toBe('xone')
})

test('the keyboard follows the terminal and the assistant, and comes back to the editor', async ({
  open,
}) => {
  const project = new CodeProject({ 'a.ts': 'one\n' })
  const { page } = await open({ route: CODE, answers: project.answers })
  const focused = (name: string) =>
    expect.poll(() => page.evaluate(() => document.activeElement?.ariaLabel)).toBe(name)
  await page.getByRole('button', { name: 'Ask the AI to build something' }).click()
  await focused('Message')
  await inTree(page, 'a.ts').click()
  await editorHasFocus(page)
  await page.keyboard.press('Control+`')
  await focused('Command')
  await page.keyboard.press('Control+`')
  await editorHasFocus(page)
  await page.keyboard.press('Control+Shift+I')
  await focused('Message')
  await page.keyboard.press('Control+`')
  await focused('Command')

  // A key leads into what shows already, also from the other part, and hides only where the keyboard is.
  await page.keyboard.press('Control+Shift+I')
  await focused('Message')
  expect(await page.getByLabel('Command').isVisible()).toBe(true)
  await page.keyboard.press('Control+Shift+I')
  await editorHasFocus(page)
  expect(await page.getByLabel('Message').isVisible()).toBe(false)
  await page.getByRole('button', { name: 'Terminal', exact: true }).click()
  expect(await page.getByLabel('Command').isVisible()).toBe(false)
})

test('whoever closes a file, leaves a dialog or comes back to Code goes on where they were writing', async ({
  open,
}) => {
  const project = new CodeProject({ 'a.ts': '', 'b.ts': '', 'c.ts': '' })
  const { page } = await open({ route: CODE, answers: project.answers })
  const type = async (text: string) => {
    await page.clock.runFor(50)
    await page.keyboard.type(text)
  }
  const message = page.getByRole('textbox', { name: 'Message' })
  for (const name of ['a.ts', 'b.ts', 'c.ts']) await inTree(page, name).click()
  await editorHasFocus(page)
  await page.keyboard.press('Control+w')
  await type('one ')
  await page.keyboard.press('Control+p')
  await page.getByRole('dialog').waitFor()
  await page.keyboard.press('Escape')
  await type('two ')
  const rail = page.locator('.rail')
  await page.keyboard.press('Control+1')
  await rail.getByRole('button', { name: 'Code' }).click()
  await type('three ')
  await page.keyboard.press('Control+Shift+F')
  await page.keyboard.press('Control+Alt+b')
  await type('four')
  await page.keyboard.press('Control+s')
  await expect.poll(() => project.files.get('b.ts')).toBe('one two three four')

  await message.focus()
  await type('Why ')
  await page.keyboard.press('Control+w')
  await page.getByRole('button', { name: 'Close b.ts' }).waitFor({ state: 'detached' })
  await type('is ')
  await page.keyboard.press('Control+1')
  await rail.getByRole('button', { name: 'Code' }).click()
  await type('it?')
  expect(await message.inputValue()).toBe('Why is it?')
  await page.getByRole('button', { name: 'Close a.ts' }).click()
  await page.getByText('Go to file').waitFor()
})

test('the terminal’s line hears the keys of a shell', async ({ open }) => {
  const run = vi.fn(() => ({ runId: 'r1' }))
  const project = new CodeProject({ 'a.ts': 'one\n' }, { run })
  const { page } = await open({ route: CODE, answers: project.answers })
  await inTree(page, 'a.ts').click()
  await editorHasFocus(page)
  await page.keyboard.press('Control+`')
  const typed = ['wrong', 'Control+u', 'npm run src/fare.ts ', 'Control+w', 'lint', 'Control+a', 'CI=1 ']
  for (const each of [...typed, 'Control+e', ' --fix', 'Control+u', 'Control+w', 'Control+z', 'Enter'])
    if (/^(Control|Enter)/.test(each)) await page.keyboard.press(each)
    else await page.keyboard.type(each)
  await expect.poll(() => run.mock.calls).toEqual([[{ command: 'CI=1 npm run lint --fix' }]])
  expect(await page.getByRole('button', { name: 'Close a.ts' }).isVisible()).toBe(true)
})

test('the usual keys search all files and lead from file to file', async ({ open }) => {
  const project = new CodeProject({ 'a.ts': 'one\ntwo\n', 'b.ts': 'two\n', 'c.ts': 'three\n' })
  const { page } = await open({ route: CODE, answers: project.answers })
  const press = (key: string) => page.keyboard.press(key)
  const shows = (name: string) =>
    expect.poll(() => page.locator('.file-tab[data-active] .tab').getAttribute('title')).toBe(name)
  for (const name of ['a.ts', 'b.ts', 'c.ts']) {
    await inTree(page, name).click()
    await shows(name)
  }
  await editorHasFocus(page)
  await press('Control+PageDown')
  await shows('a.ts')
  await press('Control+PageUp')
  await shows('c.ts')
  await press('Control+Tab')
  await shows('a.ts')
  await press('Control+Tab')
  await shows('c.ts')
  // As long as Ctrl is held, it goes further back.
  await page.keyboard.down('Control')
  await press('Tab')
  await press('Tab')
  await page.keyboard.up('Control')
  await shows('b.ts')
  await page.clock.runFor(50)

  await press('Control+Shift+F')
  await page.keyboard.type('two')
  expect(await page.getByLabel('Search in files').inputValue()).toBe('two')
  await press('Control+g')
  await expect.poll(() => page.locator('.cm-goto-line, .cm-panel input').first().isVisible()).toBe(true)
  await page.keyboard.type('1')
  await press('Enter')
  await page.clock.runFor(50)
  await page.keyboard.type('x')
  await press('Control+s')
  await expect.poll(() => project.files.get('b.ts')).toBe('xtwo\n')
})

test('the menu of a file takes the keyboard, gives it back, and makes way for the next', async ({ open }) => {
  const project = new CodeProject({ 'src/a.ts': 'one\n', 'b.ts': 'two\n' })
  const { page } = await open({ route: CODE, answers: project.answers })
  const more = (name: string) => page.getByRole('button', { name: `More for ${name}` })
  await more('b.ts').press('Enter')
  await page.keyboard.press('ArrowDown')
  expect(await page.getByRole('menuitem', { name: 'Rename' }).evaluate(isFocused)).toBe(true)
  await page.keyboard.press('Enter')
  expect(await page.evaluate(() => document.getSelection()?.toString())).toBe('b.ts')
  await page.keyboard.press('Escape')
  await more('b.ts').press('Enter')
  await page.keyboard.press('Escape')
  expect(await more('b.ts').evaluate(isFocused)).toBe(true)
  await more('b.ts').click()
  await more('src').click()
  await page.getByRole('menu', { name: 'More for b.ts' }).waitFor({ state: 'detached' })
  expect(await page.getByRole('menu', { name: 'More for src' }).isVisible()).toBe(true)
  await page.keyboard.press('Control+K')
  await page.getByRole('menu').waitFor({ state: 'detached' })
  await expect.poll(() => page.getByRole('dialog').getByRole('combobox').evaluate(isFocused)).toBe(true)
})

test('the keyboard keeps its place while the project opens, and when a command is allowed', async ({
  open,
}) => {
  const project = new CodeProject(
    { 'a.ts': 'one\n' },
    { chat: () => ({ chatId: CHAT }), approve: () => null },
  )
  const app = await open({ answers: project.answers })
  const { page } = app
  const focused = () =>
    page.evaluate(() => document.activeElement?.ariaLabel ?? document.activeElement?.textContent)
  await page.locator('.rail').getByRole('button', { name: 'Code' }).press('Enter')
  await expect.poll(focused).toBe('ferry-times')

  await page.getByRole('button', { name: 'Where should I start reading this code?' }).click()
  expect(await focused()).toBe('Message')
  await tellers(app).ai({
    t: 'tool',
    tool: { id: 't1', name: 'run_command', title: 'Run npm test', state: 'needs_approval', output: null },
  })
  await page.getByRole('button', { name: 'Run', exact: true }).press('Enter')
  expect(await focused()).toBe('Message')
})

test('after a start one types where the cursor is, and reads of a failed save until it succeeds', async ({
  open,
}) => {
  const project = new CodeProject({ 'a.ts': 'one\ntwo\n', 'b.ts': '' })
  const full = new CodeProject({}, { write: () => Promise.reject(new Error('a.ts was not saved.')) })
  const { page, bridge } = await open({
    answers: {
      ...project.answers,
      listDrafts: (start): Record<string, unknown> =>
        start.startsWith('code/')
          ? { [start]: { tabs: [{ path: 'a.ts', cursor: 4, top: 0 }], active: 'a.ts' } }
          : {},
    },
  })
  await page.locator('.rail').getByRole('button', { name: 'Code' }).press('Enter')
  await editorHasFocus(page)
  await page.keyboard.type('2 ')
  bridge.answer(full.answers)
  await page.keyboard.press('Control+s')
  await page.getByRole('alert').getByText('a.ts was not saved.').waitFor()
  await page.clock.runFor(10_000)
  bridge.answer(project.answers)
  await page.getByRole('button', { name: 'Save again' }).click()
  await expect.poll(() => project.files.get('a.ts')).toBe('one\n2 two\n')
  await page.getByText('a.ts was not saved.').waitFor({ state: 'detached' })
})

test('in a small window the side panel makes way for the editor, and comes back as it was', async ({
  open,
}) => {
  const project = new CodeProject(
    { 'a.ts': 'one\n  a two\n' },
    { search: () => ({ matches: [{ path: 'a.ts', line: 2, col: 4, text: '  a two' }], truncated: false }) },
  )
  const { page } = await open({ route: CODE, answers: project.answers, width: 880, height: 600 })
  const panel = page.getByRole('complementary', { name: 'Search' })
  const choice = page.getByRole('navigation', { name: 'Code panels' }).getByRole('button', { name: 'Search' })
  const comesBack = async () => {
    await choice.click()
    await panel.getByText('1 results in 1 files').waitFor()
  }
  await choice.click()
  await page.keyboard.type(' two')
  await page.clock.runFor(300)
  const match = panel.locator('.matched-line')
  expect(await match.textContent()).toBe('a two')
  await match.click()
  await panel.waitFor({ state: 'hidden' })
  await comesBack()
  await panel.getByRole('textbox').focus()
  await page.keyboard.press('Escape')
  await panel.waitFor({ state: 'hidden' })
  await editorHasFocus(page)
  await comesBack()
  await page.locator('.editor').click({ position: { x: 230, y: 200 } })
  await panel.waitFor({ state: 'hidden' })
})

test('a project has its repository as soon as one is made, in a terminal that stays at its end', async ({
  open,
}) => {
  let git: CodeAnswer<'git'> = { partOf: null }
  const run = vi.fn(() => ({ runId: 'r1' }))
  const project = new CodeProject(FERRY_TIMES, {
    state: () => ({ root: '/home/ada/ferry-times', name: 'ferry-times', recents: [], git: false }),
    git: () => git,
    run,
  })
  const app = await open({ route: CODE, answers: project.answers })
  const { page } = app
  await page.getByRole('button', { name: 'Source control' }).click()
  await page.getByRole('button', { name: 'Initialise git' }).dblclick()
  const hint = `hint: ${'Names commonly chosen instead of master are main, trunk and development. '.repeat(3)}\n`
  await tellers(app).run(
    { runId: 'r1', t: 'start', command: 'git init', label: 'git init', cwd: '/' },
    { runId: 'r1', t: 'data', data: hint.repeat(9) },
  )
  git = { branch: 'main', ahead: 0, behind: 0, changes: [{ path: 'README.md', status: 'untracked' }] }
  await tellers(app).run({ runId: 'r1', t: 'exit', code: 0, ms: 20 })
  await page.getByText('✓ Done').waitFor()
  const below = () =>
    page.locator('.terminal-body').evaluate(view => view.scrollHeight - view.scrollTop - view.clientHeight)
  await expect.poll(below).toBeLessThan(1)
  await page.getByRole('button', { name: 'README.md U' }).waitFor()
  await page.locator('.code-status').getByText('git').waitFor()
  expect(run).toHaveBeenCalledOnce()
})

test('the tab in use stays in sight when something takes room from it', async ({ open }) => {
  const app = await open({ route: CODE })
  const { page } = app
  const cutOff = (tab: Locator) =>
    tab.evaluate(element => {
      const strip = element.parentElement?.getBoundingClientRect()
      return element.getBoundingClientRect().right - (strip?.right ?? 0)
    })
  await page.getByRole('button', { name: 'AI', exact: true }).click()
  for (const name of ['.gitignore', 'package.json', 'README.md', 'tsconfig.json']) {
    await inTree(page, name).click()
    await page.getByRole('button', { name: `Close ${name}` }).waitFor()
  }
  await page.getByRole('button', { name: 'AI', exact: true }).click()
  await expect.poll(() => cutOff(page.locator('.file-tab[data-active]'))).toBeLessThan(1)

  await page.getByRole('button', { name: 'Terminal' }).click()
  await tellers(app).run(
    { runId: 'r1', t: 'start', command: 'npm run dev', label: 'Start the development server', cwd: '/' },
    { runId: 'r2', t: 'start', command: 'npm test', label: 'npm test', cwd: '/' },
    { runId: 'r2', t: 'exit', code: 1, ms: 20 },
  )
  await page.getByRole('tab', { name: 'npm test' }).press('Enter')
  await page.getByRole('button', { name: 'Fix with AI' }).waitFor()
  await expect.poll(() => cutOff(page.getByRole('tab', { name: 'npm test' }))).toBeLessThan(1)
})

test('nothing takes the terminal from whoever types in it, and a server leaves room for more', async ({
  open,
}) => {
  const late = new Deferred<{ runId: string }>()
  const project = new CodeProject(
    {},
    {
      run: ({ command }) => (command === 'ls' ? late.promise : { runId: 'r1' }),
      input: () => null,
      answer: () => null,
      plugins: () => [],
    },
  )
  const app = await open({ route: CODE, answers: project.answers })
  const { page, bridge } = app
  const { run } = tellers(app)
  const asked = () =>
    bridge.callsOf('code').filter(([name]) => ['run', 'input', 'answer'].includes(String(name)))
  await page.keyboard.press('Control+`')
  await page.keyboard.type('npm init\n')
  await run({ runId: 'r1', t: 'start', command: 'npm init', label: 'npm init', cwd: '/' })
  await page.getByRole('textbox', { name: 'Input for the running command' }).fill('yes')
  await run({ runId: 'r2', t: 'start', command: 'prettier', label: 'Prettier', cwd: '/' })
  await run({ runId: 'r2', t: 'exit', code: 0, ms: 20 })
  await page.keyboard.press('Enter')
  await page.getByRole('button', { name: 'New command' }).click()
  await page.keyboard.type('ls\n')
  await expect.poll(asked).toEqual([
    ['run', { command: 'npm init' }],
    ['input', { runId: 'r1', data: 'yes\n' }],
    ['run', { command: 'ls' }],
  ])

  const question = { id: 'q1', text: 'Password for ana: ', hidden: true, draft: null }
  await run({ runId: 'r1', t: 'ask', question })
  const field = page.getByLabel('Password for ana:')
  expect(await field.getAttribute('type')).toBe('password')
  await expect.poll(() => field.evaluate(isFocused)).toBe(true)
  await page.keyboard.type('sec')
  late.resolve({ runId: 'r3' })
  await page.waitForTimeout(100)
  await page.keyboard.type('ret\n')
  await expect.poll(asked).toContainEqual(['answer', { runId: 'r1', questionId: 'q1', text: 'secret' }])
  expect(await field.inputValue()).toBe('')
  await run({ runId: 'r1', t: 'ask', question: null })
  await expect.poll(() => page.getByLabel('Input for the running command').evaluate(isFocused)).toBe(true)
  await page.keyboard.press('ArrowUp')
  expect(await page.content()).not.toContain('secret')

  const draft = '\n# Please enter the commit message.\n'
  await run({ runId: 'r1', t: 'ask', question: { id: 'q2', text: 'Text', hidden: false, draft } })
  await expect.poll(() => page.getByLabel('Text for git').evaluate(isFocused)).toBe(true)
  await page.keyboard.type('Add a fare')
  await page.keyboard.press('Control+Enter')
  const text = `Add a fare${draft}`
  await expect.poll(asked).toContainEqual(['answer', { runId: 'r1', questionId: 'q2', text }])
})

test('nothing is said to work or to start that doesn’t', async ({ open }) => {
  const resting = { ...LOCAL_MODEL, running: false }
  const project = new CodeProject({}, { models: () => [resting] })
  const { page } = await open({ route: CODE, answers: project.answers })
  await page.getByText('Qwen2.5 Coder 7B starts with your first question.').waitFor()
  await page.getByRole('button', { name: 'Autocomplete needs a model running here' }).waitFor()
})

test('files to mention are offered until the question is sent', async ({ open }) => {
  const project = new CodeProject({ 'src/a.ts': 'one\n' }, { chat: () => ({ chatId: CHAT }) })
  const { page } = await open({ route: CODE, answers: project.answers })
  await page.getByRole('textbox', { name: 'Message' }).fill('What is in @src')
  const mentioned = page.getByRole('button', { name: 'src/a.ts' })
  await mentioned.waitFor()
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await page.getByText('What is in @src').waitFor()
  expect(await mentioned.count()).toBe(0)
})

test('a question brings what is typed in all of its files, and a button’s leaves the user’s own standing', async ({
  open,
}) => {
  const project = new CodeProject({ 'a.ts': 'one\n', 'b.ts': 'two\n' }, { chat: () => ({ chatId: CHAT }) })
  const { page, bridge } = await open({ route: CODE, answers: project.answers })
  for (const name of ['a.ts', 'b.ts']) {
    await page.locator('.tree').getByRole('button', { name, exact: true }).click()
    await page.getByRole('textbox', { name }).press('x')
  }
  const message = page.getByRole('textbox', { name: 'Message' })
  await message.fill('How do I test @a.ts')
  await page.locator('.mentions').getByRole('button', { name: 'a.ts' }).click()
  const written = await message.inputValue()
  await page.getByRole('button', { name: 'More for b.ts' }).click()
  await page.getByRole('menuitem', { name: 'Explain with AI' }).click()
  await page.getByText('Explain what b.ts does.').waitFor()
  expect(written).toMatch(/^How do I test/)
  expect(await message.inputValue()).toBe(written)
  const unsaved = [
    { path: 'a.ts', text: 'xone\n' },
    { path: 'b.ts', text: 'xtwo\n' },
  ]
  expect(bridge.callsOf('code')).toContainEqual([
    'chat',
    expect.objectContaining({ context: expect.objectContaining({ unsaved }) }),
  ])
})

test('a question that was refused waits in its field to be sent again', async ({ open }) => {
  const chat = () => {
    throw new Error('Automation is off. Turn it on, then send this again.')
  }
  const { page } = await open({
    route: CODE,
    answers: new CodeProject({ 'a.ts': 'one\n' }, { chat }).answers,
  })
  const message = page.getByRole('textbox', { name: 'Message' })
  await message.fill('Write two')
  await page.keyboard.press('Enter')
  await page.getByText('Automation is off.').waitFor()
  expect(await message.inputValue()).toBe('Write two')
})

test('what the agent has changed can be undone, also once its file is gone', async ({ open }) => {
  const project = new CodeProject(
    { 'a.ts': 'one\n' },
    { chat: () => ({ chatId: CHAT }), unstage: () => null },
  )
  const app = await open({ route: CODE, answers: project.answers })
  const { page } = app
  await page.getByRole('textbox', { name: 'Message' }).fill('Write two')
  await page.keyboard.press('Enter')
  await tellers(app).ai(
    { t: 'edit', path: 'a.ts', before: 'one\n', after: 'two\n', replaced: 'one\n', version: 'two\n' },
    { t: 'done', ms: 1, tokens: 1, steps: 1 },
  )
  project.files.delete('a.ts')
  await page.getByRole('button', { name: 'Undo' }).click()
  await expect.poll(() => project.files.get('a.ts')).toBe('one\n')
})

test('a commit asks once about what the project has git run', async ({ open }) => {
  const commits: unknown[] = []
  const clean = { branch: 'main', ahead: 0, behind: 0, changes: [] }
  const programs =
    '.git/hooks/post-commit (hook, version 3f9a1c2b)\n.husky/_ (core.hookspath in .git/config, version 08ce41d7)'
  const project = new CodeProject(FERRY_TIMES, {
    git: () => ({ ...clean, changes: [{ path: 'src/fare.ts', status: 'modified' }] }),
    gitCommit: input => {
      commits.push(input)
      return input.read === 'd1' ? clean : { programs, digest: 'd1' }
    },
  })
  const { page } = await open({ route: CODE, answers: project.answers })
  await page.getByRole('button', { name: 'Source control' }).click()
  const message = page.getByRole('textbox', { name: 'Commit message' })
  await message.fill('Round the fare')
  const commit = page.getByRole('button', { name: 'Commit all' })
  await commit.click()
  const question = page.getByRole('dialog')
  await question.getByText('.husky/_ (core.hookspath').waitFor()
  expect(await lookAt(page, 'code-commit-question')).toEqual([])
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect.poll(() => message.inputValue()).toBe('Round the fare')
  await commit.click()
  await question.getByRole('button', { name: 'Run and commit' }).click()
  await expect.poll(() => message.inputValue()).toBe('')
  const asked = { message: 'Round the fare' }
  expect(commits).toEqual([asked, asked, { ...asked, read: 'd1' }])
})

test('a newer interface waits for a command that runs, and for the conversation', async ({ open }) => {
  const project = new CodeProject(
    { 'a.ts': 'one\n' },
    { chat: () => ({ chatId: CHAT }), models: () => [CLAUDE] },
  )
  const app = await open({ route: CODE, answers: project.answers })
  const { page } = app
  const { run } = tellers(app)
  await run({ runId: 'r1', t: 'start', command: 'npm test', label: 'npm test', cwd: '/' })
  await expect.poll(() => mayReload(page)).toBe(false)
  await run({ runId: 'r1', t: 'exit', code: 0, ms: 20 })
  await expect.poll(() => mayReload(page)).toBe(true)
  await page.getByRole('textbox', { name: 'Message' }).fill('Why is it one?')
  await page.keyboard.press('Enter')
  await page.getByText('Why is it one?').waitFor()
  expect(await page.getByRole('textbox', { name: 'Message' }).inputValue()).toBe('')
  expect(await mayReload(page)).toBe(false)
})

test('Ctrl+K rewrites what is selected, after a review', async ({ open }) => {
  const project = new CodeProject({ 'a.ts': 'one\ntwo\nthree\n' }, { inlineEdit: () => ({ chatId: CHAT }) })
  const app = await open({ route: CODE, answers: project.answers })
  const { page, bridge } = app
  await inTree(page, 'a.ts').click()
  await editorHasFocus(page)
  await page.locator('.cm-content').getByText('two').click()
  await page.keyboard.press('Home')
  await page.keyboard.press('Shift+ArrowDown')
  await page.keyboard.press('Control+k')
  await page.keyboard.type('Count on')
  await page.keyboard.press('Enter')
  await tellers(app).ai(
    { t: 'delta', content: '```ts\nzwei' },
    { t: 'delta', content: '\n```' },
    { t: 'done', ms: 1, tokens: null, steps: 0 },
  )
  expect(bridge.callsOf('code').find(([operation]) => operation === 'inlineEdit')?.[1]).toMatchObject({
    selection: 'two\n',
    before: 'one\n',
    after: 'three\n',
  })
  const save = page.getByRole('button', { name: 'Accept all and save' })
  await save.waitFor()
  expect(await page.getByRole('button', { name: 'Close a.ts' }).getAttribute('title')).toBe('Unsaved changes')
  await save.click()
  await expect.poll(() => project.files.get('a.ts')).toBe('one\nzwei\nthree\n')
})
