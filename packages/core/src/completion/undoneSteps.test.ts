import type { Json, JsonRecord } from '@velmora/ground/json'
import { expect, it } from 'vitest'
import { rejected } from '../engine/calls/callEndings.ts'
import { sampleCall } from '../testing/records.ts'
import { testTool } from '../testing/testTools.ts'
import { toolContext } from '../testing/toolContext.ts'
import { FilesProvider } from '../tools/builtin/files/FilesProvider.ts'
import { TerminalProvider } from '../tools/builtin/terminal/TerminalProvider.ts'
import { describeAction } from '../tools/describeAction.ts'
import { SPEAKS_OF_ERROR } from '../tools/ownAnswer.ts'
import type { ToolCall, ToolCallState } from '../types/toolCall.ts'
import { undoneSteps } from './undoneSteps.ts'

const page = { targets: [{ kind: 'url', value: 'https://mail.example/new' }] } as const
const tools = [
  ...new FilesProvider().list(),
  ...new TerminalProvider().list(),
  testTool('browser_type', { class: 'input', category: 'browser', action: page }).descriptor,
  testTool('browser_click', { class: 'input', category: 'browser', action: page }).descriptor,
  testTool('browser_send', { class: 'communicate', category: 'browser', action: page }).descriptor,
  testTool('memory_save', { class: 'write_local', category: 'memory' }).descriptor,
  testTool('mail_send', { class: 'communicate', category: 'connection' }).descriptor,
  testTool('chat_request', { class: 'communicate', category: 'connection' }).descriptor,
]
const toolOf = (name: string) => tools.find(tool => tool.name === name)

function step(
  tool: string,
  input: JsonRecord,
  state: ToolCallState = 'succeeded',
  given: Partial<ToolCall> = {},
) {
  const known = toolOf(tool)
  const action = known ? describeAction(known, input, toolContext()) : null
  return sampleCall(tool, { tool, input, action, state, ...given })
}
const write = (path: string, state?: ToolCallState, content = 'x') =>
  step('files_write', { path, content, mode: 'create' }, state)
const run = (
  line: string,
  exitCode: number | null,
  state: ToolCallState = exitCode ? 'failed' : 'succeeded',
) => {
  const [program = '', ...args] = line.split(' ')
  const resultData = exitCode === null ? null : { exitCode }
  return step('terminal_run', { program, args, cwd: '/home/ana' }, state, { resultData })
}
const request = (
  method: string,
  path: string,
  body: Json,
  state?: ToolCallState,
  given?: Partial<ToolCall>,
) => step('chat_request', { method, path, body }, state, given)
const message = (channel: string, text: string, state?: ToolCallState, given?: Partial<ToolCall>) =>
  request('POST', '/chat.postMessage', { channel, text }, state, given)
const look = step('files_list', { path: '/home/ana' })
const { action: onPage } = step('browser_send', {})
const onNoPage = onPage && { ...onPage, targets: [] }
const [no, but] = [rejected(null), rejected('Leave out May')].map(({ body }) => ({ resultText: body }))
const script = { program: 'python', args: ['-c', 'rename()'], cwd: '/home/ana' }

it.each<[string, ToolCall[], string[]]>([
  ['a change that failed after a look', [look, write('/a/contract.txt', 'failed')], ['contract.txt']],
  ['one that the user rejected', [look, write('/a/contract.txt', 'rejected'), look], ['contract.txt']],
  ['one file of three', [write('/a'), write('/b', 'failed', 'y'), write('/c')], ['/b']],
  ['a tool that the model made up', [look, step('edit_file', { path: 'a' }, 'failed')], ['edit file']],
  ['a mail by such a tool', [step('send_email', { to: 'b' }, 'failed'), look], ['send email']],
  ['a push that was refused', [run('git push', 1)], ['git push']],
  ['a commit that a hook stopped', [run('git commit -m x', 1), run('git status', 0)], ['git commit']],
  [
    'a script of its own',
    [write('/a/move.py', 'succeeded', 'os.rename(a, b)'), run('python move.py', 1), look],
    ['python move.py'],
  ],
  [
    'a script that was rejected, whatever ran later',
    [step('terminal_run', script, 'rejected', no), run('python -c print(1)', 0)],
    ['rename()'],
  ],
  [
    'a message that was not to be sent',
    [step('browser_type', {}), step('browser_send', {}, 'rejected'), step('browser_click', {})],
    ['browser_send'],
  ],
  [
    'one of two mails',
    [step('mail_send', { to: 'b' }, 'failed'), step('mail_send', { to: 'c' })],
    ['mail_send'],
  ],
  [
    'one of two messages by the same request',
    [message('#team', 'Lunch is at twelve', 'failed'), message('#team', 'The report is ready')],
    ['chat_request'],
  ],
  [
    'one of two people who were to get the same message',
    [message('U024BE7LH', 'Lunch is at twelve', 'failed'), message('U0G9QFTRT', 'Lunch is at twelve')],
    ['chat_request'],
  ],
  [
    'one of two people who were to get the same mail',
    [
      step('mail_send', { text: 'Lunch is at twelve', to: 'ana@home.example' }, 'failed'),
      step('mail_send', { text: 'Lunch is at twelve', to: 'ben@home.example' }),
    ],
    ['mail_send'],
  ],
  [
    'one of two things that are closed by the same words',
    [
      request('PATCH', '/issues/5', { state: 'closed' }, 'failed'),
      request('PATCH', '/issues/6', { state: 'closed' }),
    ],
    ['chat_request'],
  ],
  ['a form that could not be filled in', [step('browser_type', {}, 'failed'), look], ['browser_type']],
  [
    'a program that was cut off',
    [run('python -c rename()', null, 'uncertain'), step('task_complete', {})],
    ['rename()'],
  ],
  [
    'a mail that its server calls an error',
    [step('mail_send', { to: 'b' }, 'uncertain', { verification: SPEAKS_OF_ERROR }), look],
    ['mail_send'],
  ],

  [
    'a call that was first written wrongly',
    [step('browser_send', {}, 'failed', { action: null }), step('browser_send', {})],
    [],
  ],
  [
    'a press on a page that was no longer open',
    [step('browser_send', {}, 'failed', { action: onNoPage }), step('browser_send', {})],
    [],
  ],
  ['an invented folder', [write('/home/user/a.txt', 'failed'), write('/home/ana/a.txt')], []],
  ['a name that was taken', [write('/a/list.txt', 'failed'), write('/a/list-2.txt')], []],
  ['a memory that nobody wanted', [step('memory_save', { text: 'Likes tea' }, 'rejected')], []],
  [
    'ways that the model made up',
    [
      step('python', { code: 'a()' }, 'failed'),
      step('open_folder', {}, 'failed'),
      step('runCode', {}, 'failed'),
    ],
    [],
  ],
  [
    'a file that the user wanted otherwise',
    [step('files_write', { path: '/a', content: 'x' }, 'rejected', but), write('/b', 'succeeded', 'y')],
    [],
  ],
  [
    'a message that was sent once its address was right',
    [message('team', 'Lunch is at twelve', 'failed'), message('C024BE91', 'Lunch is at twelve')],
    [],
  ],
  [
    'a message that was too long at first',
    [
      message('#team', 'Lunch is at twelve, and there is soup', 'failed'),
      message('#team', 'Lunch at twelve'),
    ],
    [],
  ],
  [
    'a mail whose time was mended',
    [
      step('mail_send', { text: 'Lunch', at: '20260512T1200', sent: 1778587200 }, 'failed'),
      step('mail_send', { text: 'Lunch', at: '20260512T120000Z', sent: 1778587201 }),
    ],
    [],
  ],
  [
    'a message that the user wanted otherwise',
    [message('#team', 'Lunch is at twelve', 'rejected', but), message('#team', 'See you later')],
    [],
  ],
  [
    'a change whose value was mended',
    [
      request('PATCH', '/issues/5', { state: 'shut' }, 'failed'),
      request('PATCH', '/issues/5', { state: 'closed' }),
    ],
    [],
  ],
  ['tests that fail', [run('python -m pytest', 1), run('node --test', 1)], []],
  [
    'an earlier text that was written anew',
    [step('files_restore', { path: '/a' }, 'failed'), write('/a')],
    [],
  ],
  [
    'tests of its own',
    [write('/a/test_sum.py', 'succeeded', 'check(sum)'), run('python test_sum.py', 1)],
    [],
  ],
  ['a look that found a difference', [run('git diff --exit-code', 1)], []],
  ['looks that failed', [step('files_read', { path: 'a' }, 'failed'), step('read_pdf', {}, 'failed')], []],
  [
    'a shell that was only to look',
    [run('ls -la', null, 'failed'), run('bash -c ls', null, 'failed'), look],
    [],
  ],
  ['another way to change the same', [run('mv a b', null, 'failed'), run('python -c move()', 0)], []],
  ['a sum that it then found by reading', [run('python -c print(len(open("a").read()))', 1), look], []],
  ['what code was to write', [run('python -c open("/a/b.txt","w").write(x)', 1), write('/a/b.txt')], []],
  [
    'other files than code was to write',
    [run('python -c open("b.txt","w").write(x)', 1), write('/a/c.txt')],
    ['b.txt'],
  ],
  [
    'a picture that code put back',
    [step('files_restore', { path: '/a/b.jpg' }, 'failed'), run('python -c move("new/b.jpg","/a")', 0)],
    [],
  ],
  [
    'a deletion that code did all the same',
    [step('files_delete', { path: '/a/b.jpg' }, 'rejected'), run('python -c remove("/a/b.jpg")', 0)],
    ['b.jpg'],
  ],
  ['a script that was mended', [run('python -c move(a)', 1), run('python -c move(b)', 0)], []],
  [
    'one changed as the user wished',
    [step('terminal_run', script, 'rejected', but), run('node -e move(b)', 0)],
    [],
  ],
  ['a click on what was in the way', [step('browser_click', {}, 'failed'), look], []],
  ['a field that was found later', [step('browser_type', {}, 'failed'), step('browser_send', {})], []],
  ['a step that was cut off and looked after', [write('/a', 'uncertain'), look], []],
  ['what was never tried', [write('/a', 'cancelled')], []],
])('tells of %s what was not done', (_, calls, undone) => {
  const steps = undoneSteps(calls, toolOf)
  expect(steps).toHaveLength(undone.length)
  for (const [index, { what }] of steps.entries()) expect(what).toContain(undone[index])
})
