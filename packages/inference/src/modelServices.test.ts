import type { ModelProvider } from '@velmora/core'
import { answer, call, finish, testEngine, testTool } from '@velmora/core/testing'
import { expect, it, onTestFinished, vi } from 'vitest'
import { AnthropicProvider } from './anthropic/AnthropicProvider.ts'
import { OpenAICompatibleProvider } from './local/OpenAICompatibleProvider.ts'
import { startAnthropicServer } from './testing/anthropicServer.ts'
import { startChatServer } from './testing/chatServer.ts'
import type { ServedScript } from './testing/turnServer.ts'

const here = { kind: 'local' } as const

async function anthropic(script: ServedScript) {
  const server = await startAnthropicServer(script)
  const apiKey = () => server.key
  const model = new AnthropicProvider({ apiKey, model: 'claude-opus-5-5', baseURL: server.origin })
  return { server, model }
}

async function local(script: ServedScript) {
  const server = await startChatServer(script)
  return { server, model: new OpenAICompatibleProvider({ endpoint: () => server.endpoint, notReady: '' }) }
}

it('goes on after it was paused twice while the model was thinking, and after an empty reply', async () => {
  let asked = 0
  const { server, model } = await anthropic([
    () => (asked++ < 2 ? { delayMs: 60_000 } : {}),
    { text: 'Done.' },
    finish('Done.')({ allCallIds: () => [] }),
  ])
  onTestFinished(server.close)
  const { engine } = await testEngine({ model })
  const { id } = engine.createTask({ intent: 'Think' })
  for (const requests of [1, 2]) {
    await vi.waitFor(() => expect(server.requests).toHaveLength(requests), 10_000)
    engine.pauseTask(id)
    await engine.idle()
    engine.resumeTask(id)
  }
  await engine.idle()
  expect(server.refusals).toEqual([])
  expect(engine.getTaskDetail(id)?.task.state).toBe('completed')
})

it.each<
  [string, (script: ServedScript) => Promise<{ server: { close(): Promise<void> }; model: ModelProvider }>]
>([
  ["Anthropic's API", anthropic],
  ['a local model server', local],
])(
  'drives a whole task over %s',
  async (_, start) => {
    const { server, model } = await start([
      { ...call('look'), text: 'I look first.' },
      { text: 'Let me think.' },
      call('write', { text: 'hello' }),
      callIds => finish('Wrote it.', 'The note is written')({ allCallIds: () => [...callIds] }),
    ])
    onTestFinished(server.close)
    const { engine } = await testEngine({
      model,
      tools: [
        // The cut of this result falls into the middle of a character.
        testTool('look', { run: () => answer(`.${'\u{1F600}'.repeat(20_000)}`, { untrusted: true }) }),
        testTool('write', { class: 'write_local' }),
      ],
    })
    const { id } = engine.createTask({ intent: 'Write a note', successCriteria: ['The note is written'] })
    await engine.idle()
    engine.pauseTask(id)
    engine.decideApproval(engine.listPendingApprovals()[0]?.id ?? '', 'approve', here)
    engine.resumeTask(id)
    await engine.idle()
    const detail = engine.getTaskDetail(id)
    expect(detail?.task).toMatchObject({
      state: 'completed',
      result: { verification: 'verified' },
      model: model.model,
    })
    expect(detail?.toolCalls.map(call => call.state)).toEqual(['succeeded', 'succeeded', 'succeeded'])
  },
  20_000,
)

it('books answers that break off, and leaves the task to the user after some of them', async () => {
  const { server, model } = await anthropic(Array(10).fill({ text: 'I', endsEarly: true }))
  onTestFinished(server.close)
  const { engine, store } = await testEngine({ model, options: { modelRetryLimit: 0 } })
  const { id } = engine.createTask({ intent: 'Write a poem' })
  await engine.idle()
  while (store.getTask(id)?.passingReason) {
    engine.goOn(id)
    await engine.idle()
  }
  expect(server.requests).toHaveLength(6)
  const task = store.getTask(id)
  expect(task).toMatchObject({ state: 'paused', usage: { modelCalls: 0, inputTokens: 6_000 } })
  expect(task?.usage.costUsd).toBeGreaterThan(0)
  expect(task?.stateReason).toContain('has broken off its answer 6 times in a row')
})
