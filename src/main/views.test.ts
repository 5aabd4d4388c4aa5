import { defaultRedactor, type Task, type ToolCall } from '@velmora/core'
import { afterEach, expect, test } from 'vitest'
import { taskView, toolCallView } from './views.ts'

const SECRET = 'swordfish-42'
const call = (changes: Partial<ToolCall>) =>
  ({ id: 'call_1', input: {}, resultText: null, ...changes }) as ToolCall

afterEach(() => defaultRedactor.unregister(SECRET))

test('a task leaves without what only the model needs', () => {
  const task = { id: 'task_1', systemPrompt: 'x', toolSpecs: [], pendingNotes: ['x'], title: 'Post' }
  expect(taskView(task as Partial<Task> as Task)).toEqual({ id: 'task_1', title: 'Post' })
})

test('a long result is cut after 6000 units', () => {
  const exact = 'x'.repeat(6000)
  expect(toolCallView(call({ resultText: exact }))).toMatchObject({
    resultText: exact,
    resultTruncated: false,
  })
  expect(toolCallView(call({ resultText: `${exact}y` }))).toMatchObject({
    resultText: `${exact}\n…`,
    resultTruncated: true,
  })
  expect(toolCallView(call({}))).toMatchObject({ resultText: null, resultTruncated: false })
})

test('a secret that became known later is hidden everywhere, also across the cut', () => {
  const resultText = `${'x'.repeat(5995)}${SECRET}${'y'.repeat(100)}`
  const stored = call({ resultText, input: { note: `use ${SECRET}`, apiKey: 'abc' } })
  defaultRedactor.register(SECRET)
  const view = toolCallView(stored)
  expect(view.input).toEqual({ note: 'use [REDACTED]', apiKey: '[REDACTED]' })
  expect(view.resultText).toBe(`${'x'.repeat(5995)}[REDA\n…`)
  expect(stored.resultText).toBe(resultText)
})
