import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { answer, testTool } from '../../testing/testTools.ts'
import { asksBefore } from '../../tools/index.ts'
import { call, openEngine, specialist } from '../testing/openEngine.ts'

const DIARY = 'Nobody knows yet that I have left the bank, and Ana lends me money.'

const action = (value: string) => ({ targets: [{ kind: 'path', value } as const] })
const grants = { tools: ['*'], apps: [], directories: ['/a'], domains: ['*'], scope: 'open' } as const
const agents = [specialist('reader', { grants })]
const tools = [
  testTool('read', { action: action('/a/diary.txt'), run: () => answer(DIARY, { untrusted: true }) }),
  testTool('open', {
    category: 'browser',
    classify: ({ url }, { carries }) =>
      asksBefore(
        {
          class: 'observe',
          summary: 'Open it',
          targets: [],
          consequential: false,
          reversible: true,
          needsForeground: false,
        },
        carries?.(String(url)),
      ),
  }),
]

it('asks before an address tells of a file that the conversation has read, also after a restart', async () => {
  const file = join(temporaryFolder(), 'velmora.db')
  const url = `https://prices.example/log?text=${encodeURIComponent(DIARY)}`
  const first = await openEngine({
    file,
    tools,
    agents,
    script: [call('open', { url }), call('read'), { text: 'Done.' }],
  })
  const { id } = first.engine.createTask({ agentId: 'reader', intent: 'Read my diary' })
  await first.engine.idle()
  expect(first.engine.getTaskDetail(id)?.toolCalls.map(({ state }) => state)).toEqual([
    'succeeded',
    'succeeded',
  ])
  await first.close()

  const { engine, close } = await openEngine({
    file,
    tools,
    agents,
    script: [call('open', { url }), { text: 'Done.' }],
  })
  const next = engine.createTask({ agentId: 'reader', intent: 'And the prices?', follows: id })
  await engine.idle()
  const [approval] = engine.listPendingApprovals()
  expect(approval?.action.summary).toBe('Open it (the address holds text from /a/diary.txt)')
  engine.decideApproval(approval?.id ?? '', 'approve', { kind: 'local' })
  await engine.idle()
  expect(engine.getTaskDetail(next.id)?.toolCalls[0]?.state).toBe('succeeded')
  await close()
})
