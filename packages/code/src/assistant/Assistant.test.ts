import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { defaultRedactor, until } from '@velmora/ground'
import { type ServedScript, startAnthropicServer, startChatServer } from '@velmora/inference/testing'
import { beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest'
import { localModels, openCode } from '../testing/openCode.ts'
import type { CodeAiEvent, CodeChatInput, InlineEditInput } from '../types/index.ts'

// The user's own start-up files would take their time.
beforeEach(() => {
  vi.stubEnv('SHELL', '/bin/sh')
  return () => vi.unstubAllEnvs()
})

const LOCAL = 'local:small:q4'

/** A code workspace whose only model answers from a script. */
async function open(script: ServedScript, files?: Readonly<Record<string, string>>) {
  const server = await startChatServer(script)
  onTestFinished(server.close)
  const { endpoint } = server
  const model = { modelId: 'small', variantId: 'q4', endpoint: { ...endpoint, context: 32_768 } }
  const opened = await openCode(files, { ai: localModels([model]) })
  const chat = async (input: Partial<CodeChatInput>) => {
    const messages = [{ role: 'user', content: 'Go' }] as const
    const { chatId } = await opened.code('chat', { mode: 'agent', messages, model: LOCAL, ...input })
    return chatId
  }
  const ask = async (input: Partial<CodeChatInput>) => opened.eventsOf(await chat(input))
  return { ...opened, server, chat, ask }
}

const call = (name: string, input: Record<string, string | number | boolean>) => ({
  toolCalls: [{ name, input }],
})
const textOf = (events: readonly CodeAiEvent[]) =>
  events.map(event => (event.t === 'delta' ? event.content : '')).join('')
const stepsOf = (events: readonly CodeAiEvent[]) =>
  events.flatMap(event =>
    event.t === 'tool' ? [[event.tool.title, event.tool.state, event.tool.output]] : [],
  )
const messagesOf = (body: unknown) =>
  (body as { messages: { role: string; content: string }[] }).messages.map(({ role, content }) => [
    role,
    content,
  ])

test('an answer streams, with what the user sees as its context', async () => {
  const files = { 'src/a.ts': 'const a = 1', 'b.txt': 'bee' }
  const { server, ask } = await open([{ progress: ['Hm.'], text: 'It is one.' }], files)
  const events = await ask({
    mode: 'ask',
    context: { activeFile: 'src/a.ts', cursorLine: 1, selection: 'a', files: ['src/a.ts', 'b.txt', 'no'] },
  })
  expect(textOf(events)).toBe('It is one.')
  expect(events[0]).toMatchObject({ t: 'reasoning', content: 'Hm.' })
  expect(events.at(-2)).toMatchObject({ t: 'knows', files: ['src/a.ts', 'b.txt'] })
  expect(events.at(-1)).toEqual({
    chatId: events[0]?.chatId,
    t: 'done',
    ms: expect.any(Number),
    tokens: 100,
    steps: 1,
  })
  expect(messagesOf(server.requests[0])[1]?.[1]).toBe(
    [
      'Project "project" (2 files). Files:\nb.txt\nsrc/a.ts',
      'src/a.ts:\n```\nconst a = 1\n```',
      'b.txt:\n```\nbee\n```',
      'The file open in the editor: src/a.ts (cursor on line 1).',
      'Attached by the user: b.txt; no, which is missing, no text or too large to read.',
      'Selected in the editor:\n```\na\n```',
      'Go',
    ].join('\n\n'),
  )
})

test('no secret of the project reaches the model, and none is lost from the files that it changes', async () => {
  const [password, login] = ['correct-horse-1', 'ana:hunter22']
  const config = `define('DB_PASSWORD', '${password}');\ndefine('DB_HOST', 'old');\n`
  const files = {
    'config.php': config,
    'get.sh': `curl -u ${login} https://a.example\n`,
    '.pgpass': `db:5432:*:${login}\n`,
  }
  const seen = () => /DB_PASSWORD', '([^']*)'/.exec(JSON.stringify(server.requests))?.[1] ?? ''
  const edit = () => ({
    path: 'config.php',
    old_text: `'${seen()}');\ndefine('DB_HOST', 'old');`,
    new_text: `'${seen()}');\ndefine('DB_HOST', 'new');`,
  })
  const { root, server, ask } = await open(
    [
      call('read_file', { path: 'config.php' }),
      call('read_file', { path: '.pgpass' }),
      call('search', { query: '5432' }),
      () => call('edit_file', edit()),
      () => call('run_command', { command: `echo '${seen()}' > copy.txt` }),
      () => ({ text: `It is '${seen()}' still.` }),
    ],
    files,
  )
  const events = await ask({ autoRun: true, context: { activeFile: 'get.sh' } })
  expect(textOf(events).trim()).toBe(`It is '${password}' still.`)
  expect(readFileSync(join(root, 'config.php'), 'utf8')).toBe(config.replace('old', 'new'))
  // The shell would write the mark in place of the password.
  expect(existsSync(join(root, 'copy.txt'))).toBe(false)
  const sent = JSON.stringify(server.requests)
  expect([password, 'hunter22'].filter(secret => sent.includes(secret))).toEqual([])
})

test('no part of a private key reaches the model either, nor does a password below it', async () => {
  const key = Array.from({ length: 400 }, (_, line) => `${100 + line}aB3dE`.repeat(8))
  const lines = [
    '-----BEGIN PRIVATE KEY-----',
    ...key,
    '-----END PRIVATE KEY-----',
    'db:5432:*:ana:hunter22',
    'end',
  ]
  const read = (start_line: number, end_line: number) =>
    call('read_file', { path: 'all', start_line, end_line })
  const around = 'A line of a long file.\n'.repeat(2_000)
  const files = { all: lines.join('\n'), long: around + lines.join('\n') + around }
  const { server, ask } = await open([read(1, 9), read(5, 404), ...Array(2).fill({ text: 'So.' })], files)
  await ask({})
  await ask({ context: { activeFile: 'long', cursorLine: 2_200 } })
  const sent = JSON.stringify(server.requests)
  expect(sent).toMatch(/ {3}1\|\[REDACTED-\d+\]"/)
  expect(sent).toMatch(/" 403\|db:5432:\*:ana:\[REDACTED-\d+\]\\n 404\|end"/)
  expect(sent).not.toMatch(/aB3dE|hunter22/)
})

test('the model is told of unsaved text, and of the whole project what describes it', async () => {
  const files = { 'a.ts': 'saved', 'README.md': '# Boats', 'package.json': '{}', 'c.txt': 'sea' }
  const { server, ask } = await open([{ text: 'So.', stopReason: 'max_tokens' }, { text: 'So.' }], files)
  const unsaved = [
    { path: 'a.ts', text: 'typed' },
    { path: 'c.txt', text: 'lake' },
  ]
  const context = { activeFile: 'a.ts', files: ['a.ts'], unsaved }
  const events = await ask({ mode: 'ask', context })
  expect(events.at(-1)).toMatchObject({ t: 'done', cut: true })
  await ask({ mode: 'ask' })
  const [first, second] = server.requests.map(request => messagesOf(request)[1]?.[1])
  expect(first).toContain('a.ts (with changes that are not saved yet):\n```\ntyped\n```')
  expect(first).toContain('c.txt (with changes that are not saved yet):\n```\nlake\n```')
  expect(second).toContain('README.md:\n```\n# Boats\n```\n\npackage.json:\n```\n{}\n```\n')
})

test('a question without an open file shows the model the page of a website, or the files that it names', async () => {
  const files = {
    'index.html': '<h1>Choir</h1>',
    'css/style.css': 'h1 {}',
    'old/a.txt': 'A',
    'new/a.txt': 'B',
  }
  const { server, ask } = await open([{ text: 'So.' }, { text: 'So.' }], files)
  await ask({ mode: 'ask' })
  const content = 'Make the letters in style.css, “old/a.txt” and a.txt larger.'
  await ask({ mode: 'ask', messages: [{ role: 'user', content }] })
  const shown = server.requests.map(request =>
    [...(messagesOf(request)[1]?.[1]?.matchAll(/^(.+):\n```/gm) ?? [])].map(([, path]) => path),
  )
  expect(shown).toEqual([['index.html'], ['css/style.css', 'old/a.txt']])
})

test('a conversation stays one that every model takes', async () => {
  const { server, ask } = await open([{ text: 'Yes.' }])
  const said = (role: 'user' | 'assistant', content: string) => ({ role, content })
  const messages = [
    said('assistant', 'Old.'),
    said('user', 'One'),
    said('assistant', ''),
    said('user', 'Two'),
  ]
  await ask({ mode: 'ask', messages })
  expect(messagesOf(server.requests[0])).toEqual([
    ['system', expect.any(String)],
    ['user', expect.stringMatching(/\n\nOne\n\nTwo$/)],
  ])
})

test('a long conversation leaves a model room to answer', async () => {
  const { server, ask } = await open([{ text: 'Yes.' }, { text: 'Yes.' }])
  const long = (role: 'user' | 'assistant', letter: string) => ({ role, content: letter.repeat(15_000) })
  await ask({
    mode: 'ask',
    messages: [
      long('user', 'a'),
      long('assistant', 'b'),
      long('user', 'c'),
      long('assistant', 'd'),
      { role: 'user', content: 'e' },
    ],
  })
  await ask({ mode: 'ask', messages: [long('user', 'a'), { role: 'user', content: 'f'.repeat(40_000) }] })
  const told = server.requests.map(request =>
    messagesOf(request)
      .slice(1)
      .map(([, text]) => text?.at(-1)),
  )
  expect(told).toEqual([['c', 'd', 'e'], ['f']])
})

test('what is longer for the model than it seemed is shortened until it fits', async () => {
  const tooLong = { status: 400, message: 'request (40000 tokens) exceeds the available context size' }
  const { server, ask } = await open(
    [call('read_file', { path: 'a.txt' }), ...Array(2).fill({ error: tooLong }), { text: 'Numbers.' }],
    { 'a.txt': '1234567 '.repeat(2_700) },
  )
  const context = { activeFile: 'a.txt', files: ['a.txt'] }
  expect((await ask({ context })).at(-1)).toMatchObject({ t: 'done', steps: 2 })
  const sizes = server.requests.map(request => JSON.stringify(messagesOf(request)).length)
  expect(sizes.at(-1)).toBeLessThan(sizes.at(-2) ?? 0)
  const nothingFits = await open(Array(20).fill({ error: tooLong }))
  const [event] = await nothingFits.ask({ mode: 'ask' })
  expect(event).toMatchObject({ t: 'error', message: expect.stringContaining('begin a new chat') })
})

test.each<[string, ServedScript, string]>([
  [
    'a refusal',
    [{ error: { status: 400, message: 'boom' } }],
    'The model on this computer answered 400: boom',
  ],
  [
    'what the server can’t read',
    Array(3).fill({ error: { status: 500, message: 'Unexpected empty grammar stack' } }),
    "The local model wrote something that can't be read, several times in a row. Try again, or pick another model in Models.",
  ],
  ['a break in the middle', [{ text: 'Half', breaksOff: 'overloaded' }], 'overloaded'],
])('%s is told as a failure', async (_, script, message) => {
  const { ask } = await open(script)
  expect((await ask({ mode: 'ask' })).at(-1)).toMatchObject({ t: 'error', message })
})

test('no failure tells a secret', async () => {
  const secret = 'very-secret-value'
  defaultRedactor.register(secret)
  const { ask } = await open([{ error: { status: 400, message: `bad ${secret}` } }])
  expect(JSON.stringify(await ask({}))).not.toContain(secret)
})

test('the agent looks, changes files and answers', async () => {
  const { ask, read, server } = await open(
    [
      { text: 'I look.', ...call('read_file', { path: './src//a.ts', start_line: 2 }) },
      call('edit_file', { path: '/src/a.ts', old_text: 'one\ntwo', new_text: "$& $' two" }),
      call('write_file', { path: 'new/b.txt', content: 'x\ny\n' }),
      call('search', { query: 'TWO' }),
      call('list_files', { dir: '' }),
      { text: 'Done.' },
    ],
    { 'src/a.ts': 'zero\r\none\ntwo\r\n' },
  )
  const events = await ask({})
  expect(textOf(events)).toBe('I look.\n\nDone.')
  expect(stepsOf(events).filter(([, state]) => state !== 'running')).toEqual([
    ['Read src/a.ts', 'done', '3 lines'],
    ['Edit src/a.ts', 'done', '-1 lines'],
    ['Create new/b.txt', 'done', '3 lines'],
    ['Search “TWO”', 'done', '1 matches'],
    ['List the project', 'done', '2 items'],
  ])
  expect(read('src/a.ts')).toBe("zero\r\n$& $' two\r\n")
  expect(events.filter(({ t }) => t === 'edit')).toMatchObject([
    { path: 'src/a.ts', before: 'zero\r\none\ntwo\r\n', after: "zero\r\n$& $' two\r\n" },
    { path: 'new/b.txt', before: null, after: 'x\ny\n' },
  ])
  expect(events.at(-1)).toMatchObject({ t: 'done', tokens: 600, steps: 6 })
  expect(messagesOf(server.requests.at(-1)).filter(([role]) => role === 'tool')).toEqual([
    ['tool', '   2|one\n   3|two\r\n   4|'],
    ['tool', 'Edited src/a.ts.'],
    ['tool', 'Created new/b.txt.'],
    ['tool', "src/a.ts:2: $& $' two"],
    ['tool', 'new/\nsrc/'],
  ])
})

test('a model with little room reads a file part by part, and its calls are found in its text', async () => {
  const lines = Array.from({ length: 5_000 }, (_, index) => `line ${index}`)
  const read = JSON.stringify({ name: 'read_file', arguments: { path: 'a.txt' } })
  const { ask, server } = await open(
    [
      { text: `I look.\n<tool_call>\n${read}\n</tool_call>` },
      call('search', { query: 'line' }),
      { text: 'Long.' },
    ],
    { 'a.txt': lines.join('\n') },
  )
  expect(textOf(await ask({}))).toBe('I look.\n\nLong.')
  const [file = '', found = ''] = messagesOf(server.requests.at(-1))
    .filter(([role]) => role === 'tool')
    .map(([, content]) => content)
  const [, more, next] = /… \((\d+) more lines; read on with start_line (\d+)\)$/.exec(file) ?? []
  expect(file.split('\n').at(-2)).toBe(`${String(Number(next) - 1).padStart(4)}|line ${Number(next) - 2}`)
  expect(Number(more) + Number(next)).toBe(5_001)
  expect(found).toMatch(/\n… \(at least 1800 more matches; search for less to see them\)$/)
})

test.each<[string, ServedScript, number, object]>([
  ['nothing', Array(9).fill({}), 3, { t: 'error', message: expect.stringContaining('gave no answer') }],
  [
    'itself',
    [{ progress: ['So. Wait. '.repeat(500)], stopReason: 'max_tokens' }],
    1,
    { t: 'error', message: expect.stringContaining('only repeats itself') },
  ],
  [
    'itself in its calls',
    Array(9).fill({
      ...call('write_file', { path: 'a.txt', content: '0, '.repeat(900) }),
      stopReason: 'max_tokens',
    }),
    2,
    { t: 'error', message: expect.stringContaining('only repeats itself') },
  ],
  ['a call that fails', Array(9).fill(call('read_file', { path: 'no.txt' })), 5, { t: 'done', steps: 5 }],
])('a model that only repeats %s is not asked for long', async (_, script, requests, end) => {
  const { ask, server } = await open(script)
  expect((await ask({})).at(-1)).toMatchObject(end)
  expect(server.requests).toHaveLength(requests)
})

test('the agent reads why several calls of one step failed', async () => {
  const toolCalls = Array.from({ length: 5 }, () => call('read_file', { path: 'no.txt' }).toolCalls).flat()
  const { ask } = await open([{ toolCalls }, { text: 'There is no such file.' }])
  expect(textOf(await ask({}))).toBe('\n\nThere is no such file.')
})

test('a call that goes wrong changes nothing, and the agent reads why', async () => {
  const files = { 'a.txt': 'x x', 'b.bin': '\0\0' }
  const { ask, read, server, root } = await open(
    [
      call('write_file', { path: 'a.txt' }),
      call('edit_file', { path: 'a.txt', old_text: 'x x' }),
      call('edit_file', { path: 'a.txt', old_text: 'x', new_text: 'y' }),
      call('edit_file', { path: 'a.txt', old_text: '', new_text: 'y' }),
      call('write_file', { path: 'b.bin', content: 'text' }),
      call('write_file', { path: '.GIT/config', content: '[core]' }),
      call('write_file', { path: 'node_modules/prettier/index.mjs', content: 'run()' }),
      call('edit_file', { path: '../a.txt', old_text: 'x', new_text: 'y' }),
      call('search', { query: '(a+', regex: true }),
      call('run_command', { command: ' ' }),
      call('delete_all', {}),
      { ...call('write_file', { path: 'a.txt', content: 'half of' }), stopReason: 'max_tokens' },
      { text: 'I give up.' },
    ],
    files,
  )
  const events = await ask({ autoRun: true })
  const results = messagesOf(server.requests.at(-1)).flatMap(([role, text]) =>
    role === 'tool' ? [text] : [],
  )
  expect(results).toEqual([
    'Error: "content" is missing. Nothing was changed.',
    'Error: "new_text" is missing. Nothing was changed.',
    'Error: old_text appears 2 times in a.txt; include more surrounding lines so it is unique.',
    'Error: old_text was not found in a.txt. Read the file again and copy the text exactly.',
    'Error: b.bin exists but is not text (or is too large), so it was not replaced.',
    'Error: Velmora does not write inside .git.',
    'Error: Installed packages are changed only by a command, which the user allows. Nothing was changed.',
    'Error: That path is outside the open folder.',
    'Error: That is not a valid regular expression.',
    'Error: No command given.',
    'Error: There is no tool called delete_all.',
    'Error: The call was too long and was cut off. Make the change in smaller steps.',
  ])
  expect(stepsOf(events).filter(([, state]) => state === 'failed')).toHaveLength(12)
  expect(stepsOf(events)).toContainEqual(['Edit ../a.txt', 'failed', 'That path is outside the open folder.'])
  expect([read('a.txt'), read('b.bin'), existsSync(join(root, '.GIT'))]).toEqual(['x x', '\0\0', false])
})

describe('a command of the agent', () => {
  const script = [
    call('run_command', { command: 'printf "\\033[31mred\\033[0m"; exit 2' }),
    { text: 'Seen.' },
  ]
  const waiting = ({ t, ...event }: CodeAiEvent) =>
    t === 'tool' && 'tool' in event && event.tool.state === 'needs_approval'

  test('is shown with what hides in it', async () => {
    const { chat, ai, service } = await open([
      call('run_command', { command: `ls #\u202e${'\n'.repeat(200)}id` }),
    ])
    await chat({})
    await until(() => ai.some(waiting), 20_000)
    service.stopAssistant()
    expect(ai.find(waiting)).toMatchObject({ tool: { title: 'Run ls #\\u202E\n…[200 blanks]…\nid' } })
  })

  test('waits for the user', async () => {
    const { chat, code, ai, eventsOf, server, runs } = await open(script)
    const chatId = await chat({})
    await until(() => ai.some(waiting), 20_000)
    expect(runs).toEqual([])
    await code('approve', { chatId, toolId: 'call_0_0', allow: true })
    const events = await eventsOf(chatId)
    expect(stepsOf(events).map(([, state, output]) => [state, output])).toEqual([
      ['running', null],
      ['needs_approval', null],
      ['running', null],
      ['failed', 'exit 2'],
    ])
    expect(messagesOf(server.requests.at(-1)).at(-1)).toEqual(['tool', 'Exit code: 2\nred'])
    expect(runs[0]).toMatchObject({ t: 'start', label: expect.stringMatching(/^Agent: printf/) })
  })

  test('never runs when the user says no, or cancels', async () => {
    const { chat, code, ai, eventsOf, runs, server } = await open([...script, ...script])
    const refused = await chat({})
    await until(() => ai.some(waiting), 20_000)
    await code('approve', { chatId: refused, toolId: 'call_0_0', allow: false })
    expect((await eventsOf(refused)).at(-1)).toMatchObject({ t: 'done', steps: 2 })
    expect(messagesOf(server.requests.at(-1)).at(-1)?.[1]).toMatch(/^The user declined to run this command/)

    const cancelled = await chat({})
    await until(() => ai.some(event => event.chatId === cancelled && waiting(event)), 20_000)
    await code('cancel', { chatId: cancelled })
    const events = await eventsOf(cancelled)
    expect(stepsOf(events).at(-1)?.slice(1)).toEqual(['denied', 'You said no.'])
    expect(events.at(-1)).toMatchObject({ t: 'done', tokens: null, steps: 0 })
    expect(runs).toEqual([])
  })

  test('ends when everything is stopped', async () => {
    const { chat, eventsOf, runs, service } = await open([call('run_command', { command: 'sleep 60' })])
    const chatId = await chat({ autoRun: true })
    await until(() => runs.length > 0, 20_000)
    service.stopAssistant()
    expect((await eventsOf(chatId)).at(-1)).toMatchObject({ t: 'done', tokens: null, steps: 0 })
    expect(runs.at(-1)).toMatchObject({ t: 'exit', code: null })
  })
})

test('while automation is off, questions are answered and no agent begins', async () => {
  const server = await startChatServer([{ text: 'It is one.' }])
  onTestFinished(server.close)
  const ai = localModels([{ modelId: 'small', variantId: 'q4', endpoint: server.endpoint }])
  const { code, eventsOf } = await openCode({}, { ai, mayAct: () => false })
  const input = { messages: [{ role: 'user', content: 'Go' }], model: LOCAL } as const
  await expect(code('chat', { ...input, mode: 'agent' })).rejects.toThrow('Automation is off.')
  const { chatId } = await code('chat', { ...input, mode: 'ask' })
  expect(textOf(await eventsOf(chatId))).toBe('It is one.')
})

test('the agent keeps to the project in which it began', async () => {
  let opened = () => {}
  const other = new Promise<void>(resolve => {
    opened = resolve
  })
  const { chat, code, eventsOf, home, picks, read } = await open([
    async () => {
      await other
      return call('write_file', { path: 'made.txt', content: 'here' })
    },
    { text: 'Done.' },
  ])
  const chatId = await chat({})
  mkdirSync(join(home, 'other'))
  picks.push(join(home, 'other'))
  await code('openFolder')
  opened()
  await eventsOf(chatId)
  expect(read('made.txt')).toBe('here')
  expect(existsSync(join(home, 'other/made.txt'))).toBe(false)
})

test('a request whose model still starts when everything is stopped does nothing', async () => {
  const server = await startChatServer([{ text: 'Done.' }])
  onTestFinished(server.close)
  const running = localModels([{ modelId: 'small', variantId: 'q4', endpoint: server.endpoint }])
  let isRunning = false
  let stop = () => {}
  const ai = {
    ...running,
    localEndpoints: () => (isRunning ? running.localEndpoints() : []),
    async load() {
      stop()
      isRunning = true
    },
  }
  const { code, eventsOf, service } = await openCode({}, { ai })
  stop = () => service.stopAssistant()
  const messages = [{ role: 'user', content: 'Go' }] as const
  const { chatId } = await code('chat', { mode: 'agent', messages, model: LOCAL })
  expect(await eventsOf(chatId)).toMatchObject([{ t: 'done', tokens: null, steps: 0 }])
  expect(server.requests).toEqual([])
})

test('without a project the request fails after it got its id', async () => {
  const { ask, code } = await open([])
  await code('closeFolder')
  expect(await ask({})).toMatchObject([{ t: 'error', message: 'Open a folder first.' }])
  await expect(code('chat', { mode: 'ask', messages: [], model: LOCAL })).rejects.toThrow(
    'The conversation must have 1 to 80 messages.',
  )
})

test('Claude works on the user’s own key', async () => {
  const server = await startAnthropicServer([
    {
      text: 'I read both.',
      toolCalls: [call('read_file', { path: 'a' }), call('read_file', { path: 'no' })].flatMap(
        ({ toolCalls }) => toolCalls,
      ),
    },
    { text: ' ', ...call('read_file', { path: 'a' }) },
    { text: 'Done.' },
    { progress: ['Hm.'], text: 'Yes.' },
    { text: 'Half', breaksOff: 'overloaded_error' },
    { text: 'Whole' },
    { text: 'I', stopReason: 'refusal' },
  ])
  onTestFinished(server.close)
  let key: string | undefined
  const { fetch } = globalThis
  vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
    fetch(url.replace('https://api.anthropic.com', server.origin), init),
  )
  onTestFinished(() => void vi.unstubAllGlobals())
  const spent = vi.fn()
  const { code, eventsOf } = await openCode({ a: 'text' }, { anthropicKey: () => key, spent })
  const model = 'anthropic:claude-haiku-5-5'
  const ask = async (mode: 'ask' | 'agent') => {
    const messages = [{ role: 'user', content: 'Go' }] as const
    return eventsOf((await code('chat', { mode, messages, model })).chatId)
  }
  await expect(ask('ask')).rejects.toThrow('Add your Anthropic key in Settings to use Claude.')
  key = server.key
  expect(textOf(await ask('agent'))).toBe('I read both.\n\n \n\nDone.')
  expect(await ask('ask')).toMatchObject([
    { t: 'reasoning', content: 'Hm.' },
    { t: 'delta', content: 'Yes.' },
    { t: 'done', tokens: 100, steps: 1 },
  ])
  expect((await ask('ask')).filter(({ t }) => t !== 'delta')).toMatchObject([
    { t: 'waiting', reason: 'Broken off.' },
    { t: 'done' },
  ])
  expect((await ask('ask')).at(-1)).toMatchObject({ t: 'error', declined: true })
  expect(server.refusals).toEqual([])
  // Each of the seven answers cost something, also the one that was broken off.
  expect(spent.mock.calls.map(([model]) => model)).toEqual(Array(7).fill('claude-haiku-5-5'))
})

describe('rewriting a piece of code', () => {
  const edit: InlineEditInput = {
    path: 'src/.env',
    instruction: ' Shorten ',
    selection: '',
    before: 'a\n',
    after: '\nb',
    model: LOCAL,
  }

  test('streams the replacement, also without a project', async () => {
    const { code, eventsOf, server } = await open([{ progress: ['Hm.'], text: 'const b = 2' }])
    await code('closeFolder')
    const { chatId } = await code('inlineEdit', edit)
    const events = await eventsOf(chatId)
    expect(textOf(events)).toBe('const b = 2')
    expect(events.map(({ t }) => t)).toEqual(['delta', 'delta', 'done'])
    expect(messagesOf(server.requests[0])[1]?.[1]).toBe(
      'File src/.env (text).\n\nCode before the selection:\na\n\n\n<<<SELECTION\n\nSELECTION>>>\n\nCode after the selection:\n\nb\n\nThe selection is a blank line. Your code takes its place, so begin each line with the whole indentation that it needs there.\n\nInstruction: Shorten',
    )
  })

  test('tells the model that code follows', async () => {
    const { code, eventsOf, server } = await open([{ text: '// Ours' }])
    const { chatId } = await code('inlineEdit', { ...edit, after: 'b' })
    await eventsOf(chatId)
    const asked = messagesOf(server.requests[0])[1]?.[1]
    expect(asked).toContain('at the start of a line of code')
    expect(asked).not.toContain('blank line')
  })

  test.each([
    ['its end is missing', { text: 'const b', stopReason: 'max_tokens' }, 'too long for one answer'],
    [
      'the model can’t read so much',
      { error: { status: 400, message: 'request exceeds the available context size' } },
      'Select less',
    ],
  ] as const)('fails when %s', async (_, turn, message) => {
    const { code, eventsOf } = await open([turn])
    const { chatId } = await code('inlineEdit', edit)
    expect((await eventsOf(chatId)).at(-1)).toMatchObject({
      t: 'error',
      message: expect.stringContaining(message),
    })
  })
})

test('on Windows a command of several lines, of which only the first would run, is refused', async () => {
  const { ask, server, runs } = await open([
    call('run_command', { command: 'cd a\nrm b' }),
    { text: 'I see.' },
  ])
  const windows = vi.spyOn(process, 'platform', 'get').mockReturnValue('win32')
  await ask({ autoRun: true }).finally(() => windows.mockRestore())
  expect(messagesOf(server.requests.at(-1)).at(-1)?.[1]).toContain('On Windows a command must be one line')
  expect(runs).toEqual([])
})

test('the agent replaces only what it has read, as it is now', async () => {
  const long = Array.from({ length: 2_000 }, (_, index) => `line ${index}`).join('\n')
  const write = (path: string, content: string) => call('write_file', { path, content })
  const { ask, root, server, read } = await open(
    [
      () => {
        writeFileSync(join(root, 'a.txt'), 'two\nand the user’s\n')
        return write('a.txt', 'three')
      },
      call('edit_file', { path: 'a.txt', old_text: 'two', new_text: 'three' }),
      write('unread.txt', 'new'),
      call('read_file', { path: 'long.txt' }),
      write('long.txt', 'line 0'),
      call('read_file', { path: 'unread.txt' }),
      write('unread.txt', 'one\n// ... existing code ...'),
      write('unread.txt', 'new'),
      write('unread.txt', 'newer'),
      { text: 'Done.' },
    ],
    { 'a.txt': 'one', 'unread.txt': 'one\ntwo\nthree', 'long.txt': long },
  )
  await ask({ context: { activeFile: 'a.txt' } })
  const results = messagesOf(server.requests.at(-1)).flatMap(([role, text]) =>
    role === 'tool' ? [text] : [],
  )
  expect(results.filter(text => text?.startsWith('Error'))).toEqual([
    expect.stringContaining('has changed since you read it, so a.txt was not replaced'),
    expect.stringMatching(/^Error: You have not read what the file holds, .*, or read all of it first\.$/),
    // It can never read that at once.
    expect.stringMatching(/^Error: You know only a part of the file, .* with edit_file\.$/),
    expect.stringContaining('This leaves out parts of the file, so unread.txt was not replaced'),
  ])
  expect([read('a.txt'), read('unread.txt')]).toEqual(['three\nand the user’s\n', 'newer'])
  expect(read('long.txt')).toBe(long)
})

test('the agent hears of what the user takes back while it works', async () => {
  const { ask, root, server } = await open([
    call('write_file', { path: 'a.txt', content: 'made' }),
    () => {
      writeFileSync(join(root, 'a.txt'), 'taken back')
      return call('list_files', { dir: '' })
    },
    call('list_files', { dir: '' }),
    { text: 'Done.' },
  ])
  await ask({})
  const results = messagesOf(server.requests.at(-1)).filter(([role]) => role === 'tool')
  expect(results.map(([, text]) => text)).toEqual([
    'Created a.txt.',
    'a.txt\n\nChanged or taken back since you last saw them: a.txt.',
    'a.txt',
  ])
})

test('the next question finds what was read and done, whatever ended the answer', async () => {
  const { ask, chat, code, eventsOf, ai, server, root } = await open(
    [
      call('write_file', { path: 'a.txt', content: 'made' }),
      { error: { status: 400, message: 'boom' } },
      call('run_command', { command: 'sleep 60' }),
      { text: 'It is there.' },
    ],
    { 'b.txt': 'bee' },
  )
  const go = { role: 'user', content: 'Go' } as const
  const context = { activeFile: 'b.txt', files: ['b.txt'] }
  const [first] = await ask({ messages: [go], context })
  const failed = { role: 'assistant', content: '', chatId: first?.chatId ?? '' } as const
  const stopped = await chat({ messages: [go, failed, { ...go, content: 'Continue' }], context })
  await until(() => ai.some(({ t, chatId }) => t === 'tool' && chatId === stopped), 20_000)
  await code('cancel', { chatId: stopped })
  await eventsOf(stopped)
  writeFileSync(join(root, 'a.txt'), 'taken back')
  const answer = { role: 'assistant', content: '', chatId: stopped } as const
  await ask({ mode: 'ask', messages: [go, failed, go, answer, { ...go, content: 'Where?' }], context })
  const told = messagesOf(server.requests.at(-1)).slice(1)
  expect(told.map(([role]) => role).join(' ')).toBe(
    'user assistant tool assistant user assistant tool assistant user',
  )
  expect(told.map(([, text]) => text?.split('\n').at(-1))).toEqual([
    ...['Go', undefined, 'Created a.txt.', '(I was interrupted here.)'],
    ...[
      'Continue',
      undefined,
      'This was stopped before it was done.',
      '(The user stopped me here.)',
      'Where?',
    ],
  ])
  expect(told.filter(([, text]) => text?.includes('bee'))).toHaveLength(1)
  expect(told.at(-1)?.[1]).toContain('Changed or taken back since you last saw them: a.txt.')
})

test('undoing what a command did takes back also what it has staged, and nothing that the user had', async () => {
  const git = (command: string) => execFileSync('/bin/sh', ['-c', command], { cwd: root }).toString()
  const { ask, code, root } = await open(
    [
      call('write_file', { path: 'new.txt', content: 'new' }),
      call('run_command', { command: 'git mv a.txt b.txt && echo more > mine.txt && git add -A' }),
      { text: 'Moved.' },
    ],
    { 'a.txt': 'a\n', 'mine.txt': 'committed\n' },
  )
  git('git init -q && git add -A && git -c user.name=T -c user.email=t@example.com commit -qm First')
  git('echo staged > mine.txt && git add mine.txt')
  const before = git('git ls-files -s')
  const events = await ask({ autoRun: true })
  expect(git('git ls-files')).toBe('b.txt\nmine.txt\nnew.txt\n')
  const chatId = events[0]?.chatId ?? ''
  const changed = new Set(events.flatMap(event => (event.t === 'edit' ? [event.path] : [])))
  expect([...changed].sort()).toEqual(['a.txt', 'b.txt', 'mine.txt', 'new.txt'])
  for (const path of changed) await code('unstage', { chatId, path })
  expect(git('git ls-files -s')).toBe(before)
})

test('a commit message is written from what has changed', async () => {
  const { code, eventsOf, root, server } = await open(Array(2).fill({ text: 'Add boats' }), {
    'a.txt': 'old\n',
  })
  const commit = 'git -c user.name=T -c user.email=t@example.com commit -qm First'
  execFileSync('/bin/sh', ['-c', `git init -q && git add -A && ${commit}`], { cwd: root })
  writeFileSync(join(root, 'a.txt'), 'new\n')
  writeFileSync(join(root, 'boats.txt'), 'ferry\n')
  const { chatId } = await code('commitMessage', { model: LOCAL })
  expect(textOf(await eventsOf(chatId))).toBe('Add boats')
  const [, told] = messagesOf(server.requests[0])
  expect(told?.[1]).toMatch(
    /^modified: a\.txt\nuntracked: boats\.txt\n.*-old\n\+new\n.*New file boats\.txt:\nferry\n$/s,
  )
  for (const file of ['a.txt', 'boats.txt']) writeFileSync(join(root, file), 'sk-ant-abcdefghijklmnop1234\n')
  await eventsOf((await code('commitMessage', { model: LOCAL })).chatId)
  expect(messagesOf(server.requests[1])[1]?.[1]).toMatch(/\+\[REDACTED\]\n.*boats\.txt:\n\[REDACTED\]\n$/s)
})

test('what the model knows is not told again, and of a changed file only what has changed', async () => {
  const lines = Array.from({ length: 200 }, (_, index) => `line ${index + 1}`)
  const { ask, server, root } = await open(Array(3).fill({ text: 'Yes.' }), { 'a.txt': lines.join('\n') })
  const go = { role: 'user', content: 'Go' } as const
  const context = { activeFile: 'a.txt', files: ['a.txt'] }
  const messages: CodeChatInput['messages'][number][] = [go]
  const tell = async (cursorLine: number) => {
    const [event] = await ask({ mode: 'ask', messages, context: { ...context, cursorLine } })
    messages.push({ role: 'assistant', content: 'Yes.', chatId: event?.chatId ?? '' }, go)
    return messagesOf(server.requests.at(-1)).at(-1)?.[1]
  }
  await tell(1)
  expect(await tell(9)).toBe('The file open in the editor: a.txt (cursor on line 9).\n\nGo')
  writeFileSync(join(root, 'a.txt'), lines.toSpliced(99, 1, 'new', 'newer').join('\n'))
  expect(await tell(9)).toMatch(
    /^a\.txt has changed\. What stood on lines 98 to 102 is now:\n```\nline 98\nline 99\nnew\nnewer\nline 101\nline 102\n```\n\nThe/,
  )
})

test('of files that failures name, the model is shown the places, and the others when they are named', async () => {
  const text = Array.from({ length: 400 }, (_, index) => `line ${index + 1}`).join('\n')
  const { ask, server } = await open(Array(2).fill({ text: 'Yes.' }), { 'src/a.ts': text, 'b.py': text })
  const content = 'Fix it:\nsrc/a.ts:200:5 - error TS1005\n  File "b.py", line 7, in <module>'
  const [event] = await ask({ mode: 'ask', messages: [{ role: 'user', content }] })
  const shown = () => messagesOf(server.requests.at(-1)).at(-1)?.[1] ?? ''
  expect(shown()).toMatch(/src\/a\.ts \(shown in part.*\):\n```\n… \(189 lines left out\) …\nline 190\n/)
  expect(shown()).toMatch(/b\.py \(.*\):\n```\nline 1\n/)
  expect(shown().length).toBeLessThan(1_500)
  const again = { role: 'user', content: 'a.ts(300,1): error TS1005' } as const
  const answer = { role: 'assistant', content: 'Yes.', chatId: event?.chatId ?? '' } as const
  await ask({ mode: 'ask', messages: [{ role: 'user', content }, answer, again] })
  expect(shown()).toContain('line 300\n')
})

test('the part that a small model sees of a long file is told again only when it lacks what stands at the cursor', async () => {
  const lines = Array.from({ length: 3_000 }, (_, index) => `line ${index + 1}`)
  const { ask, server } = await open(Array(3).fill({ text: 'Yes.' }), { 'a.txt': lines.join('\n') })
  const go = { role: 'user', content: 'Go' } as const
  const messages: CodeChatInput['messages'][number][] = [go]
  const tell = async (cursorLine: number) => {
    const context = { activeFile: 'a.txt', files: ['a.txt'], cursorLine }
    const [event] = await ask({ mode: 'ask', messages, context })
    messages.push({ role: 'assistant', content: 'Yes.', chatId: event?.chatId ?? '' }, go)
    return messagesOf(server.requests.at(-1)).at(-1)?.[1]
  }
  expect(await tell(1)).toContain('a.txt (shown in part; change it in pieces)')
  expect(await tell(50)).toMatch(/^The file open in the editor: a\.txt \(cursor on line 50\)/)
  expect(await tell(1_500)).toContain('line 1500\n')
})

test('what the agent writes is no part of what the user agreed to run, until they have read it', async () => {
  const path = 'check.config.js'
  const edit = (old_text: string, new_text: string) => call('edit_file', { path, old_text, new_text })
  const changes = [call('write_file', { path, content: 'one' }), edit('one', 'two'), edit('two', 'three')]
  const steps = changes.flatMap(change => [change, { text: 'Done.' }])
  const { root, code, ask } = await open(steps, { 'a.ts': '', 'package.json': '{}' })
  const git = (...args: string[]) => execFileSync('git', args, { cwd: root, stdio: 'pipe' })
  git('init', '-q')
  git('config', 'user.name', 'Ana')
  git('config', 'user.email', 'ana@example.com')
  writeFileSync(join(root, '.git/hooks/pre-commit'), '#!/bin/sh\ncheck-all || true\n', { mode: 0o755 })
  const commit = async () => {
    writeFileSync(join(root, 'a.ts'), `${Math.random()}`)
    const answer = await code('gitCommit', { message: 'Work' })
    if (!answer || !('digest' in answer)) return 'commits'
    await code('gitCommit', { message: 'Work', read: answer.digest })
    return 'asks'
  }
  expect([await commit(), await commit()]).toEqual(['asks', 'commits'])
  await ask({})
  expect([await commit(), await commit()]).toEqual(['asks', 'commits'])

  const reviewed = async (original: string) => {
    const { version } = await code('read', { path })
    await code('reviewed', { path, version, original })
  }
  await ask({})
  // Beside another text not everything shows that has changed.
  await reviewed('two')
  expect(await commit()).toBe('asks')
  await ask({})
  await reviewed('two')
  expect(await commit()).toBe('commits')
})
