import { beforeEach, describe, expect, test, vi } from 'vitest'
import type { CodeAiEvent } from '../../../src/shared/bridge/index.ts'
import { appStore } from '../../store/useAppStore.ts'
import { countChanges } from '../editor/lineCounts.ts'
import { readInfo } from './CodeBlock.tsx'
import { type CodeAiMessage, followAnswerEvent, historyWith, newMessage } from './conversation.ts'
import { fitIndentation } from './fitIndentation.ts'
import { followAssistant } from './followAssistant.ts'
import { withoutSteps } from './withoutSteps.ts'

const chatId = 'cc_1'
const tell = (event: CodeAiEvent) => appStore.onEvent({ type: 'code.ai', event })

describe('following an answer', () => {
  const code = vi.fn(async () => null)
  beforeEach(() => {
    code.mockClear()
    vi.stubGlobal('velmora', { code })
  })

  test('pieces that come before the request’s id are kept, those of others are not', async () => {
    const heard: string[] = []
    const { started } = followAssistant(
      async () => {
        tell({ chatId, t: 'delta', content: 'first' })
        tell({ chatId: 'cc_2', t: 'delta', content: 'other' })
        return { chatId }
      },
      event => heard.push(event.t === 'delta' ? event.content : event.t),
    )
    await started
    tell({ chatId, t: 'delta', content: 'second' })
    tell({ chatId, t: 'done', ms: 1, tokens: null, steps: 0 })
    tell({ chatId, t: 'delta', content: 'late' })
    expect(heard).toEqual(['first', 'second', 'done'])
  })

  test('a request can be cancelled before its id is known', async () => {
    const answer = followAssistant(
      async () => ({ chatId }),
      () => {},
    )
    answer.cancel()
    await answer.started
    expect(code).toHaveBeenCalledExactlyOnceWith('cancel', { chatId })
  })
})

describe('an answer', () => {
  const reply = newMessage({ role: 'assistant', mode: 'agent' })
  const after = (...events: readonly CodeAiEvent[]) => events.reduce(followAnswerEvent, reply)

  test('lists a changed file once, from before its first change', () => {
    const { edits } = after(
      { chatId, t: 'edit', path: 'new.ts', before: null, after: 'a', replaced: null, version: '1' },
      { chatId, t: 'edit', path: 'b.ts', before: 'b', after: 'c', replaced: '1', version: '2' },
      { chatId, t: 'edit', path: 'new.ts', before: 'a', after: 'ab', replaced: '1', version: '2' },
      { chatId, t: 'edit', path: 'try.sh', before: null, after: 'a', replaced: null, version: '1' },
      { chatId, t: 'edit', path: 'try.sh', before: 'a', after: null, replaced: '1', version: null },
    )
    expect(edits).toMatchObject([
      { path: 'b.ts', before: 'b', after: 'c' },
      { path: 'new.ts', before: null, after: 'ab' },
    ])
  })

  test('counts nothing that was taken back since', () => {
    const steps = [{ before: 'a', after: 'b', version: '0' }]
    const first = { path: 'a.ts', before: 'a', after: 'b', steps, undone: true }
    const event = { chatId, path: 'a.ts', before: 'a', after: 'c', replaced: '1', version: '2' } as const
    const { edits } = followAnswerEvent({ ...reply, edits: [first] }, { t: 'edit', ...event })
    expect(edits).toEqual([
      {
        path: 'a.ts',
        before: 'a',
        after: 'c',
        steps: [{ before: 'a', after: 'c', version: '2' }],
        undone: false,
      },
    ])
  })

  test('ends with what it took', () => {
    expect(after({ chatId, t: 'done', ms: 5000, tokens: 100, steps: 3 }).meta).toBe(
      '5.0 s · 100 tokens · 20 tok/s · 3 steps',
    )
    expect(after({ chatId, t: 'done', ms: 5000, tokens: null, steps: 0 }).meta).toBe('Stopped after 5.0 s')
  })
})

test('the model is told the last messages without what never began or was declined, each cut to what it may take', () => {
  const say = (fields: Partial<CodeAiMessage>) =>
    newMessage({ role: 'user', mode: 'ask', done: true, ...fields })
  const conversation = [
    ...Array.from({ length: 30 }, (_, index) => say({ text: `${index}` })),
    say({ role: 'assistant', error: 'It never began.' }),
    say({ role: 'assistant', text: 'Half', chatId, error: 'It failed.' }),
    say({ text: 'Forbidden' }),
    say({ role: 'assistant', error: 'No.', declined: true }),
    say({ role: 'assistant' }),
  ]
  const history = historyWith(conversation, say({ text: 'x'.repeat(70_000) }))
  expect(history).toHaveLength(24)
  expect(history.slice(-4, -1)).toEqual([
    { role: 'user', content: '29' },
    { role: 'assistant', content: 'Half', chatId },
    { role: 'assistant', content: '(no text)' },
  ])
  expect(history.at(-1)?.content).toHaveLength(60_000)
})

test.each([
  ['ts src/a.ts', { path: 'src/a.ts', language: 'ts' }],
  ['src/a.ts', { path: 'src/a.ts', language: null }],
  ['json package.json', { path: 'package.json', language: 'json' }],
  ['ts ./src/a.ts', { path: 'src/a.ts', language: 'ts' }],
  ['js:lib/b.js', { path: 'lib/b.js', language: 'js' }],
  ['js title="lib/c d.js"', { path: 'lib/c d.js', language: 'js' }],
  ['c++', { path: null, language: 'c++' }],
  ['', { path: null, language: null }],
])('a block headed %j', (info, read) => {
  expect(readInfo(info)).toEqual(read)
})

test.each([
  ['goes', '  a()\n  ', '  b()', 'b()'],
  ['stays when code stands before it', 'x = ', '  b()', '  b()'],
  ['stays at the line’s beginning', 'a()\n', '  b()', '  b()'],
])('indentation that the line has already: %s', (_, before, code, fitted) => {
  expect(fitIndentation(code, { before, selection: '', after: '' })).toBe(fitted)
})

test.each([
  ['is added within a block', 'if a:\n  b()\n\nc()', '\n  d()', '  if a:\n    b()\n\n  c()'],
  ['is added to the first line alone', 'a()\n  b()', '\n\n  d()', '  a()\n  b()'],
  ['stays where the block ends', 'def a():\n  b()', '\n\ndef c():', 'def a():\n  b()'],
  ['stays when it is there', '  a()', '\n  d()', '  a()'],
])('indentation of a blank line %s', (_, code, after, fitted) => {
  expect(fitIndentation(code, { before: 'x:\n', selection: '  ', after })).toBe(fitted)
})

test.each([
  ['a comment', "'use strict'", '// Copyright', '// Copyright\n'],
  ['a comment and a blank line', "'use strict'", '// Copyright\n\n', '// Copyright\n\n'],
  ['what begins the line itself', 'function a() {}', 'export ', 'export '],
  ['code without indentation', 'b()', 'if (a) {\n  a()\n}', 'if (a) {\n    a()\n  }\n  '],
  ['code with the whole indentation', 'b()', '  a()\n  c()', 'a()\n  c()\n  '],
  ['code whose first line lacks it', 'b()', '/**\n   * A.\n   */', '/**\n   * A.\n   */\n  '],
])('above a line of code comes %s', (_, after, code, fitted) => {
  const before = after === 'b()' ? 'x {\n  ' : ''
  expect(fitIndentation(code, { before, selection: '', after })).toBe(fitted)
})

test('changed lines are counted by their text', () => {
  expect(countChanges('a\nb\nc\n', 'a\nB\nc\nd\n')).toEqual({ added: 2, removed: 1 })
  expect(countChanges('', 'a\nb\n')).toEqual({ added: 2, removed: 0 })
  expect(countChanges('', 'a')).toEqual({ added: 1, removed: 0 })
})

test.each([
  ['beside which others have written', 'a\nc\ne\nf\n', 'a\n  b\nc\nd\ne\nf\n'],
  ['of which others have taken back a part', 'a\nc\nd\ne\n', 'a\n  b\nc\nd\ne\n'],
])('the text without a change %s', (_, present, text) => {
  const step = { before: 'a\n  b\nc\nd\ne\n', after: 'a\nc\ne\n', version: null }
  expect(withoutSteps(present, [step])).toBe(text)
})
