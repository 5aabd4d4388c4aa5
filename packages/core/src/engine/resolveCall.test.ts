import { expect, it } from 'vitest'
import type { ToolCallState } from '../types/toolCall.ts'
import { call } from './testing/openEngine.ts'
import { testEngine } from './testing/testEngine.ts'
import { answer, testTool } from './testing/testTools.ts'

const never = () => new Promise<never>(() => {})

/** Runs a task whose model makes one call, and gives that call as it was recorded. */
async function resolve(tool: ReturnType<typeof testTool>, input = {}, wanted = tool.descriptor.name) {
  const opened = await testEngine({ script: [call(wanted, input), { text: 'Stop.' }], tools: [tool] })
  const { id } = opened.engine.createTask({ intent: 'Try it' })
  await opened.engine.idle(2_000).catch(() => {})
  const recorded = opened.engine.getTaskDetail(id)?.toolCalls[0]
  if (!recorded) throw new Error('There is no call.')
  return { ...opened, task: id, recorded }
}

const needsText = { type: 'object', required: ['text'], properties: { text: { type: 'string' } } }
const misfit = () => {
  throw new Error('odd input')
}

it.each<[string, ReturnType<typeof testTool>, ToolCallState, string]>([
  [
    'an input that the schema refuses',
    testTool('t', { inputSchema: needsText }),
    'failed',
    "error: Invalid input — (input) must have required property 'text'. Fix the input and try again.",
  ],
  [
    'a call that its tool cannot classify',
    testTool('t', { classify: misfit }),
    'failed',
    'error: This call could not be classified (odd input), so it was not run.',
  ],
  ['an error of a reading tool', testTool('t', { run: misfit }), 'failed', 'error: odd input'],
  [
    'an error of a changing tool',
    testTool('t', { class: 'input', run: misfit }),
    'uncertain',
    'error: odd input',
  ],
  [
    'a time-out',
    testTool('t', { run: never, timeoutMs: 1_000 / 2 }),
    'failed',
    'error: Timed out after 1 seconds.',
  ],
  [
    'a success of unknown effect',
    testTool('t', { class: 'input', run: () => answer('fine', { sideEffect: 'unknown' }) }),
    'succeeded',
    '\nfine',
  ],
])('tells the model of %s', async (_, tool, state, text) => {
  const { recorded } = await resolve(tool)
  expect(recorded.state).toBe(state)
  expect(recorded.resultText).toBe(
    `call_id: ${recorded.id}\nstatus: ${state === 'succeeded' ? 'ok' : 'error'}\n${text}`,
  )
})

it('knows only the tools that the task was offered, by their exact names', async () => {
  const { recorded } = await resolve(testTool('look'), {}, 'Look')
  expect(recorded).toMatchObject({ state: 'failed', error: 'unknown tool', decision: null })
})

it('removes a secret that the cut of a long result would halve', async () => {
  const key = `-----BEGIN PRIVATE KEY-----\n${'k3y'.repeat(500)}\n-----END PRIVATE KEY-----`
  const text = `${'.'.repeat(19_000)}${key}${'.'.repeat(9_000)}`
  const { recorded, store, task } = await resolve(testTool('read', { run: () => answer(text) }))
  expect(recorded.resultText).toContain('[REDACTED]')
  expect(JSON.stringify([recorded, store.listMessages(task)])).not.toContain('k3y')
})
