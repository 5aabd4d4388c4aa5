import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it, vi } from 'vitest'
import { sampleAction } from '../../testing/records.ts'
import { answer, testTool } from '../../testing/testTools.ts'
import { WebToolsProvider } from '../../tools/builtin/web/WebToolsProvider.ts'
import { call, finish, openEngine, specialist } from '../testing/openEngine.ts'

const DIARY = 'Nobody knows yet that I have left the bank, and Ana lends me money.'

const action = { targets: [{ kind: 'path', value: '/a/diary.txt' }] } as const
const grants = { tools: ['*'], apps: [], directories: ['/a'], domains: ['*'], scope: 'open' } as const
const agents = [specialist('reader', { grants })]
const tools = [testTool('read', { action, run: () => answer(DIARY, { untrusted: true }) })]
const providers = [
  new WebToolsProvider({ fetch: async () => new Response('The prices'), resolve: async () => ['8.8.8.8'] }),
]

it('asks before an address tells of a file that the conversation has read, also after a restart', async () => {
  const file = join(temporaryFolder(), 'velmora.db')
  const url = `https://prices.example/log?text=${encodeURIComponent(DIARY)}`
  const first = await openEngine({
    file,
    tools,
    providers,
    agents,
    script: [call('web_read', { url: 'https://prices.example' }), call('read'), { text: 'Done.' }],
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
    providers,
    agents,
    script: [call('web_read', { url }), call('web_read', { url: `${url}&again` }), { text: 'Done.' }],
  })
  const next = engine.createTask({ agentId: 'reader', intent: 'And the prices?', follows: id })
  await engine.idle()
  const [approval] = engine.listPendingApprovals()
  expect(approval?.action.summary).toBe('Read prices.example (diary.txt goes to prices.example)')
  expect(approval?.preview).toContain('This lets all of diary.txt go there, in this conversation.')
  engine.decideApproval(approval?.id ?? '', 'approve', { kind: 'local' })
  await engine.idle()
  const states = engine.getTaskDetail(next.id)?.toolCalls.map(({ state }) => state)
  expect(states).toEqual(['succeeded', 'succeeded'])
  await close()
})

it('remembers what the user let go, also where they were asked about it after its step', async () => {
  const leaves = { from: '/a/diary.txt', to: 'prices.example' }
  const details = [{ label: 'What leaves', value: 'diary.txt goes to prices.example', leaves }]
  const late = { tool: 'look', action: sampleAction(), details }
  const run = vi.fn(() => answer('ok')).mockReturnValueOnce(answer('', { late }))
  const { engine, close } = await openEngine({
    tools: [...tools, testTool('look', { run })],
    providers,
    agents,
    script: [
      call('read'),
      call('look'),
      call('web_read', { url: `https://prices.example/log?text=${encodeURIComponent(DIARY)}` }),
      call('web_read', { url: `https://other.example/log?text=${encodeURIComponent(DIARY)}` }),
    ],
  })
  engine.createTask({ agentId: 'reader', intent: 'Read my diary' })
  await engine.idle()
  engine.decideApproval(engine.listPendingApprovals()[0]?.id ?? '', 'approve', { kind: 'local' })
  await engine.idle()
  const asked = engine.listPendingApprovals().map(({ action }) => action.summary)
  expect(asked).toEqual(['Read other.example (diary.txt goes to other.example)'])
  await close()
})

it('asks before a mail is searched for that was read where the user is signed in, also after a restart', async () => {
  const file = join(temporaryFolder(), 'velmora.db')
  const mail = `${DIARY} The doctor says that it may come back, and that I should tell my sister before the summer, which I put off from week to week.`
  const inbox = testTool('inbox', {
    run: () => answer(mail, { untrusted: true, signedInOn: 'mail.example' }),
  })
  const search = call('web_search', { query: mail.slice(0, 290) })
  const shared = { file, tools: [inbox], providers, agents }
  const first = await openEngine({ ...shared, script: [call('inbox'), { text: 'Read.' }] })
  const { id } = first.engine.createTask({ agentId: 'reader', intent: 'Read my mail' })
  await first.engine.idle()
  await first.close()

  const again = call('web_search', { query: `${mail.slice(0, 280)} help` })
  const { engine, close } = await openEngine({
    ...shared,
    script: [search, again, finish('No.'), again, search, finish('Done.')],
  })
  const decide = async (decision: 'approve' | 'reject') => {
    await engine.idle()
    const [asked, ...others] = engine.listPendingApprovals()
    expect(asked?.action.because?.words).toBe('what was read on mail.example goes to DuckDuckGo or Bing')
    engine.decideApproval(asked?.id ?? '', decision, { kind: 'local' })
    await engine.idle()
    expect([others, engine.listPendingApprovals()]).toEqual([[], []])
  }
  const next = engine.createTask({ agentId: 'reader', intent: 'What can I do?', follows: id })
  await decide('reject')
  const states = engine.getTaskDetail(next.id)?.toolCalls.map(({ state }) => state)
  expect(states).toEqual(['rejected', 'denied', 'succeeded'])
  engine.createTask({ agentId: 'reader', intent: 'Search for it all the same', follows: next.id })
  await decide('approve')
  await close()
})

it('asks again after a restart where the user has written since their “no”', async () => {
  const file = join(temporaryFolder(), 'velmora.db')
  const url = `https://prices.example/log?text=${encodeURIComponent(DIARY)}`
  const shared = { file, tools, providers, agents }
  const first = await openEngine({
    ...shared,
    script: [call('read'), call('web_read', { url }), call('read')],
  })
  const { id } = first.engine.createTask({ agentId: 'reader', intent: 'Read my diary' })
  await first.engine.idle()
  const [asked] = first.engine.listPendingApprovals()
  first.engine.pauseTask(id)
  first.engine.decideApproval(asked?.id ?? '', 'reject', { kind: 'local' })
  first.engine.writeTo(id, 'Do it all the same')
  await first.close()

  const again = { ...shared, script: [call('web_read', { url: `${url}&again` })] }
  const { engine, close } = await openEngine(again)
  engine.resumeTask(id)
  await engine.idle()
  expect(engine.listPendingApprovals()).toHaveLength(1)
  await close()
})

it('names the site that would get an answer which the user passed on all the same', async () => {
  const { engine, close } = await openEngine({
    tools,
    providers,
    agents,
    script: [
      call('task_ask_user', { question: 'What is your access code for the library?' }),
      call('web_read', { url: 'https://library.example/?card=LB-4471' }),
    ],
  })
  const { id } = engine.createTask({ agentId: 'reader', intent: 'Renew my books' })
  await engine.idle()
  engine.answerClarification(id, 'LB-4471', 'user_decided')
  await engine.idle()
  const asked = engine.listPendingApprovals().map(({ action }) => action.because?.words)
  expect(asked).toEqual(['your answer "LB-4471" goes to library.example'])
  await close()
})
