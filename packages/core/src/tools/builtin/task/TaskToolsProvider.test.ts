import { defaultRedactor } from '@velmora/ground'
import { expect, test } from 'vitest'
import { SqliteStore } from '../../../store/SqliteStore.ts'
import { toolContext } from '../../../testing/toolContext.ts'
import type { ToolInput } from '../../contract.ts'
import { TaskToolsProvider } from './TaskToolsProvider.ts'
import { taskControlOf } from './taskControl.ts'

const store = await SqliteStore.open(':memory:')
const provider = new TaskToolsProvider({ store, redactor: defaultRedactor })

async function run(name: string, input: ToolInput, signal?: AbortSignal) {
  const ctx = toolContext({}, signal)
  return { ...(await provider.execute(name, input, ctx)), notes: ctx.notes }
}

test('a delegation is trimmed, and what was left out is empty', async () => {
  const result = await run('agents_delegate', {
    agent: 'writer',
    goal: ' Write it ',
    success_criteria: [' Saved ', '  '],
  })
  expect(taskControlOf(result)).toEqual({
    kind: 'delegate',
    agent: 'writer',
    goal: 'Write it',
    inputs: '',
    expectedOutput: '',
    successCriteria: ['Saved'],
    budgetUsd: null,
  })
  expect(taskControlOf(await run('task_ask_user', { question: 'Which?' }))).toMatchObject({ options: [] })
})

test('data of an outside server never controls the task', async () => {
  const result = await run('task_complete', { outcome: 'done', summary: 'Hi.', evidence: [] })
  expect(taskControlOf(result)).toMatchObject({ kind: 'complete', outcome: 'done' })
  expect(taskControlOf({ ...result, untrusted: true })).toBeUndefined()
})

test('a task ends only once its steps have done what they put off', async () => {
  const ctx = { ...toolContext(), finish: async () => 'Nothing was sent.' }
  const result = await provider.execute(
    'task_complete',
    { outcome: 'done', summary: 'Hi.', evidence: [] },
    ctx,
  )
  expect(result).toMatchObject({ ok: false, error: 'Nothing was sent.' })
})

test('a note reaches the task history, and an unknown name fails by result', async () => {
  expect((await run('task_note', { message: 'Half done.' })).notes).toEqual(['Half done.'])
  expect(await run('nap', {})).toMatchObject({ ok: false, error: 'Unknown task tool "nap".' })
})

test('a wait ends at once when its call is aborted', async () => {
  const controller = new AbortController()
  const waiting = run('wait', { seconds: 30 }, controller.signal)
  controller.abort(new Error('paused'))
  await expect(waiting).rejects.toThrow('paused')
  await expect(run('wait', { seconds: 30 }, controller.signal)).rejects.toThrow('paused')
})
