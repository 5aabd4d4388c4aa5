import type { ToolResult } from '@velmora/core/tools'
import type { Json, JsonRecord } from '@velmora/ground'
import { expect, test } from 'vitest'
import { classifyKeys, classifyTyping } from './classifyKeys.ts'
import { DesktopProvider } from './DesktopProvider.ts'
import { HelperError } from './HelperClient.ts'

const NOTE = { hwnd: '7', processName: 'notepad.exe', title: 'Note', className: 'Notepad', minimized: false }

/** A provider whose helper answers as given. A method without an answer fails. */
function withHelper(answers: Readonly<Record<string, Json>>) {
  const asked: (readonly [string, JsonRecord | undefined])[] = []
  const client = {
    async call(method: string, params?: JsonRecord): Promise<Json> {
      asked.push([method, params])
      const answer = answers[method]
      if (answer === undefined) throw new HelperError('It broke.', 'broken')
      return answer
    },
    stop: async () => {},
  }
  const provider = new DesktopProvider({ helperPath: '', scratchDir: '', client })
  const run = (name: string, input = {}): Promise<ToolResult> =>
    provider.execute(name, input, { signal: new AbortController().signal })
  return { provider, asked, run }
}

test.each([
  [['Ctrl', 'S'], 'write_local', true, 'ctrl+s'],
  [['ctrl', 'shift', 's'], 'write_local', true, 'ctrl+shift+s'],
  [['alt', 'f4', 'ctrl', 's'], 'write_local', true, 'alt+f4+ctrl+s'],
  [['ctrl', 'shift', 'esc'], 'system', true, 'ctrl+shift+esc'],
  [['win', 'd'], 'system', true, 'win+d'],
  [['ctrl', 'p'], 'communicate', true, 'ctrl+p'],
  [['alt', 'tab'], 'navigate', false, 'alt+tab'],
  [['ctrl', 'w', 'enter'], 'communicate', true, 'ctrl+w+enter'],
  [['up'], 'input', false, 'up'],
])('the keys %j are %s', (keys, actionClass, consequential, label) => {
  expect(classifyKeys(keys)).toMatchObject({ class: actionClass, consequential, label })
})

test.each([
  [{ processName: 'cmd.exe', className: 'ConsoleWindowClass' }, 'system', 'system', 'system', 'system'],
  [{ processName: 'WindowsTerminal.exe', className: 'x' }, 'system', 'system', 'system', 'system'],
  [
    { processName: 'explorer.exe', className: 'CabinetWClass' },
    'communicate',
    'delete',
    'communicate',
    'communicate',
  ],
  [{ processName: 'notepad.exe', className: 'Notepad' }, 'input', 'input', 'input', 'input'],
  [
    { processName: 'notepad.exe', className: '#32770' },
    'communicate',
    'delete',
    'communicate',
    'communicate',
  ],
  [
    { processName: 'mail.exe', className: 'Mail', focusClass: 'MessageList' },
    ...(['communicate', 'delete', 'communicate', 'communicate'] as const),
  ],
  [
    { processName: 'mail.exe', className: 'Mail', focusClass: 'RichEdit20W' },
    ...(['communicate', 'input', 'input', 'communicate'] as const),
  ],
])('in %j Enter is %s, Delete %s, a letter %s and a line %s', (window, enter, del, letter, line) => {
  expect(classifyKeys(['enter'], window).class).toBe(enter)
  expect(classifyKeys(['delete'], window).class).toBe(del)
  expect(classifyTyping('y', window).class).toBe(letter)
  expect(classifyTyping('yes\n', window).class).toBe(line)
  expect(classifyKeys(['ctrl', 'c'], window).class).toBe('input')
  // Pastes, too.
  expect(classifyKeys(['shift', 'insert'], window)).toMatchObject({
    ...classifyKeys(['ctrl', 'v'], window),
    label: 'shift+insert',
  })
  expect(classifyKeys(['ctrl', 'enter'], window).consequential).toBe(true)
})

test('names the program of a window only once the helper has told it', async () => {
  const { provider, run, asked } = withHelper({ windows: [NOTE], keys: { sent: true } })
  const tools = new Map(provider.list().map(tool => [tool.name, tool]))
  const context = { task: expect.anything(), toolCallId: 'call', grants: expect.anything() }
  const summary = (): string | undefined =>
    tools.get('desktop_type')?.classify({ hwnd: '7', text: 'x' }, context).summary
  expect(summary()).toContain('Type into unknown-window')
  await run('desktop_list_windows')
  expect(summary()).toBe('Type into notepad.exe')
  await run('desktop_press_keys', { hwnd: '7', keys: ['ctrl', 'a'] })
  expect(asked.at(-1)).toEqual(['keys', { hwnd: '7', keys: ['ctrl', 'a'], expectProcess: 'notepad.exe' }])
  const open = tools.get('desktop_open_app')?.classify({ path: 'C:\\Windows\\Notepad.EXE' }, context)
  expect(open).toMatchObject({
    summary: 'Open Notepad.EXE',
    targets: [{ kind: 'app', value: 'notepad.exe' }],
  })
})

test.each([
  ['C:\\Windows\\System32\\cmd.exe', [], 'navigate'],
  ['c:/program files/App/app.exe', ['C:\\a.txt'], 'navigate'],
  ['C:\\Users\\me\\AppData\\Roaming\\Spotify\\Spotify.exe', [], 'navigate'],
  // What a page had the agent's browser download, and what lies on somebody else's computer.
  ['C:\\Users\\me\\AppData\\Roaming\\Velmora\\browser-output\\notepad.exe', [], 'execute'],
  ['C:\\Users\\me\\AppData\\Roaming\\Velmora.\\browser-output\\notepad.exe', [], 'execute'],
  ['C:\\Windows\\..\\Users\\me\\Downloads\\notepad.exe', [], 'execute'],
  ['\\\\evil.example\\share\\notepad.exe', [], 'execute'],
  ['C:\\Windows\\System32\\cmd.exe', ['/c', 'del notes.txt'], 'system'],
  ['C:\\Program Files\\Python\\python3.exe', ['C:\\Users\\me\\Downloads\\a.py'], 'execute'],
  ['C:\\Windows\\explorer.exe', ['C:\\Users\\me\\Downloads\\setup.exe'], 'execute'],
  ['C:\\Windows\\explorer.exe', ['/select,C:\\Users\\me\\Downloads\\setup.exe'], 'navigate'],
  ['C:\\Windows\\notepad.exe', ['C:\\Users\\me\\start.bat'], 'navigate'],
])('starting %s with %j is %s, and the user sees all of it', (path, args, actionClass) => {
  const tool = withHelper({})
    .provider.list()
    .find(({ name }) => name === 'desktop_open_app')
  const draft = tool?.classify(
    { path, args },
    { task: expect.anything(), toolCallId: 'call', grants: expect.anything() },
  )
  expect(draft?.class).toBe(actionClass)
  const shown = draft?.targets.map(({ value }) => value).join(' ')
  for (const argument of args) expect(shown).toContain(argument)
  if (actionClass !== 'navigate') expect(shown).toContain(path)
})

test.each([
  [{ completed: false, typed: 0, problems: ['it is locked'] }, 'none', 'unknown-window: it is locked.'],
  [{ completed: false, typed: 3, reason: 'lost_front' }, 'unknown', 'unknown-window: lost_front.'],
  [{ completed: false, typed: 0, reason: 'screen_locked' }, 'unknown', 'interrupted by the user'],
])('typing that ends with %j has the side effect %s', async (answer, sideEffect, error) => {
  const result = await withHelper({ typeText: answer }).run('desktop_type', { hwnd: '7', text: 'abc' })
  expect(result).toMatchObject({ ok: false, sideEffect, error: expect.stringContaining(error) })
})

test('checks what it typed, and goes on when the check fails', async () => {
  const typed = { completed: true, typed: 4 }
  const type = async (answers: Readonly<Record<string, Json>>) =>
    (await withHelper({ typeText: typed, ...answers }).run('desktop_type', { hwnd: '7', text: 'a\r\nb' }))
      .verification
  expect(await type({ readText: { text: 'xa\nby' } })).toMatchObject({ passed: true })
  expect(await type({ readText: { text: 'ab' } })).toMatchObject({ passed: false })
  expect(await type({})).toMatchObject({ passed: false })
})

test('a helper that fails leaves reading without effect, and acting uncertain', async () => {
  const { provider, run } = withHelper({})
  for (const { name, readOnly } of provider.list().filter(tool => tool.name !== 'desktop_open_text_document'))
    expect(await run(name)).toMatchObject({
      ok: false,
      error: 'It broke.',
      sideEffect: readOnly ? 'none' : 'unknown',
    })
  await expect(provider.start()).rejects.toThrow('It broke.')
  expect(provider.status()).toMatchObject({ state: 'failed', detail: 'It broke.', toolCount: 0 })
})

test('says that it needs Windows where there is none', async () => {
  const provider = new DesktopProvider({ helperPath: '', scratchDir: '' })
  await provider.start()
  expect(provider.status()).toMatchObject({
    state: 'unsupported',
    detail: 'Desktop control is only available on Windows.',
    toolCount: 0,
  })
  expect(provider.list()).toEqual([])
})
