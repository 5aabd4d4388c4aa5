import { join } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import type { TranscriptView } from '../agent/transcript.ts'
import { sampleAction } from '../testing/records.ts'
import { answer, TestTools, testTool } from '../testing/testTools.ts'
import { call, type EngineOptions, openEngine } from './testing/openEngine.ts'

const press = testTool('press', { class: 'communicate', lapses: true })

/** Leaves a task waiting for the user's decision, and gives what the next process makes of it. */
async function restart(turns: readonly object[], before: EngineOptions = {}) {
  const file = join(temporaryFolder(), 'velmora.db')
  const script = ({ messages }: TranscriptView) =>
    turns[messages.filter(({ role }) => role === 'assistant').length] ?? {}
  const first = await openEngine({ file, script, tools: [press], ...before })
  const { id } = first.engine.createTask({ intent: 'Press it' })
  await first.engine.idle()
  expect(first.engine.getTaskDetail(id)?.task.state).toBe('awaiting_approval')
  await first.close()
  const { engine, store, close } = await openEngine({ file, script, tools: [press] })
  await engine.idle()
  const detail = engine.getTaskDetail(id)
  const messages = JSON.stringify(store.listMessages(id))
  await close()
  return { ...detail, messages }
}

it('takes back a question about a page that is gone, and lets the agent ask anew', async () => {
  const { task, approvals, toolCalls, messages } = await restart([call('press'), call('press')])
  expect(toolCalls?.map(({ state }) => state)).toEqual(['failed', 'awaiting_approval'])
  expect(approvals?.map(({ state }) => state).toSorted()).toEqual(['pending', 'superseded'])
  expect(task?.state).toBe('awaiting_approval')
  expect(messages).toContain('Open that page again')
})

it('tells the agent what never went out after its last words', async () => {
  const finish = async () => ({ tool: 'press', action: sampleAction(), details: [] })
  const late = Object.assign(new TestTools([]), { id: 'late', finish })
  const { approvals, messages } = await restart([call('look'), { text: 'It is sent.' }, { text: 'Oh.' }], {
    tools: [press, testTool('look')],
    providers: [late],
  })
  expect(approvals).toMatchObject([{ state: 'superseded' }])
  expect(messages).toContain('It never happened')
})

it.each(['tool_calls', 'tasks'])('starts also where a damaged database has lost its %s', async table => {
  const file = join(temporaryFolder(), 'velmora.db')
  const first = await openEngine({ file, script: () => call('press'), tools: [press] })
  first.engine.createTask({ intent: 'Press it' })
  await first.engine.idle()
  await first.close()
  const database = new DatabaseSync(file)
  database.exec(`DELETE FROM ${table}`)
  database.close()
  const { engine, close } = await openEngine({ file, script: () => ({}), tools: [press] })
  await engine.idle()
  expect(engine.listPendingApprovals()).toEqual([])
  await close()
})

it('tells what was done already where only the rest of a step is taken back', async () => {
  const file = join(temporaryFolder(), 'velmora.db')
  const unread = [{ label: 'Also', value: 'The refund' }]
  const run = () => answer('', { ok: false, sideEffect: 'applied', unread })
  const tools = [testTool('press', { class: 'communicate', lapses: true, run })]
  const first = await openEngine({ file, script: [call('press')], tools })
  const { id } = first.engine.createTask({ intent: 'Press it' })
  await first.engine.idle()
  const [asked] = first.engine.listPendingApprovals()
  first.engine.decideApproval(asked?.id ?? '', 'approve', { kind: 'local' })
  await first.engine.idle()
  await first.close()
  const { engine, store, close } = await openEngine({ file, script: [{ text: 'I look.' }], tools })
  await engine.idle()
  expect(engine.getTaskDetail(id)?.toolCalls).toMatchObject([
    { state: 'failed', error: expect.stringContaining('Only what you had agreed to before was done.') },
  ])
  expect(JSON.stringify(store.listMessages(id))).toContain('Do not repeat the step')
  await close()
})
