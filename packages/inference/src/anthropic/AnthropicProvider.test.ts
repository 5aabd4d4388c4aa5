// Read before the tests begin: the provider reads this large library at its first step only.
import '@anthropic-ai/sdk'
import os from 'node:os'
import { classifyModelError, type ModelRequest, type TranscriptMessage } from '@velmora/core'
import { recordsIn } from '@velmora/ground'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { OpenAICompatibleProvider } from '../local/OpenAICompatibleProvider.ts'
import { startAnthropicServer } from '../testing/anthropicServer.ts'
import type { ServedScript } from '../testing/turnServer.ts'
import { type AnthropicOptions, AnthropicProvider } from './AnthropicProvider.ts'
import { whyStopped } from './askAnthropic.ts'

const signal = new AbortController().signal
const wait = { name: 'wait', description: 'Wait \uD83D', inputSchema: { type: 'object' } }
const request = (...messages: TranscriptMessage[]): ModelRequest => {
  return { system: 'Be brief.', tools: [wait], messages, maxTokens: 16_000, effort: 'medium' }
}

let close = async () => {}
afterEach(async () => {
  vi.unstubAllEnvs()
  await close()
})

async function start(script: ServedScript, options: Partial<AnthropicOptions> = {}) {
  const server = await startAnthropicServer(script)
  close = server.close
  const place = { apiKey: () => server.key, model: 'claude-haiku-5-5', baseURL: server.origin }
  return { server, model: new AnthropicProvider({ ...place, ...options }) }
}

test('a conversation with thinking, calls, results and notes goes through', async () => {
  vi.stubEnv('ANTHROPIC_BASE_URL', 'http://127.0.0.1:1')
  vi.stubEnv('ANTHROPIC_AUTH_TOKEN', 'stray')
  const { server, model } = await start([
    { progress: [' I wait. ', ' '], text: 'Waiting.', toolCalls: [{ name: 'wait', input: { seconds: 1 } }] },
    { text: 'Done.' },
  ])
  const task = model.userMessage('Task: wait')
  const first = await model.step(request(task, model.operatorNote('Hurry.')), signal)
  expect(first).toMatchObject({
    text: 'Waiting.',
    progress: ['I wait.'],
    stopReason: 'tool_use',
    toolCalls: [{ name: 'wait', input: { seconds: 1 } }],
  })
  expect(first.assistant.content).toHaveLength(4)
  expect(first.usage).toEqual({
    model: 'claude-haiku-5-5',
    inputTokens: 1_000,
    outputTokens: 100,
    cacheReadTokens: 200,
    cacheWriteTokens: 30,
    costUsd: 0.000156,
  })

  const image = { type: 'image', mediaType: 'image/png', dataBase64: 'AA==' } as const
  const text = { type: 'text', text: 'status: error' } as const
  const results = first.toolCalls.map(({ id }) => ({
    modelCallId: id,
    isError: true,
    content: [text, image],
  }))
  const answered = model.toolResultsMessage(results, ['Hurry.'])
  const second = await model.step(request(task, first.assistant, answered), signal)
  expect(second).toMatchObject({ text: 'Done.', stopReason: 'end_turn' })
  expect(server.refusals).toEqual([])
})

test('the service keeps the conversation that a task goes on with for the next one', async () => {
  const { server, model } = await start([{ text: 'Done.' }, { text: 'Done.' }])
  const opening = ['We met.', 'We talked.', 'Task: go on'].map(model.userMessage)
  const first = await model.step(request(...opening), signal)
  await model.step(request(...opening, first.assistant, model.userMessage('Well?')), signal)
  for (const body of server.requests) {
    const marks = recordsIn(body, 'messages').map(message =>
      JSON.stringify(message).includes('cache_control'),
    )
    expect(marks.slice(0, 3)).toEqual([false, true, false])
  }
  expect(server.refusals).toEqual([])
})

test('an empty, blank or cut-off reply does not spoil the conversation', async () => {
  const cutOff = { progress: ['Hm.'], stopReason: 'max_tokens' } as const
  const { model } = await start([{}, { text: '\n\n' }, cutOff, { text: 'Done.' }])
  const messages = [model.userMessage('Hi')]
  let text = ''
  for (let i = 0; i < 4; i++) {
    const step = await model.step(request(...messages), signal)
    messages.push(step.assistant, model.userMessage('Go on.'))
    text = step.text
  }
  expect(text).toBe('Done.')
})

test('calls that a model made before it declined are neither run nor sent back', async () => {
  const wait = { name: 'wait', input: {} }
  const declined = { progress: ['Hm.'], text: 'First.', toolCalls: [wait, wait] }
  const { server, model } = await start([
    { before: declined, progress: ['Well.'], text: 'Instead.', toolCalls: [{ name: 'look', input: {} }] },
    { text: 'Done.' },
  ])
  const task = model.userMessage('Hi')
  const first = await model.step(request(task), signal)
  expect(first.toolCalls.map(({ name }) => name)).toEqual(['look'])
  const results = first.toolCalls.map(({ id }) => ({ modelCallId: id, isError: false, content: [] }))
  await model.step(request(task, first.assistant, model.toolResultsMessage(results)), signal)
  expect(server.refusals).toEqual([])
  expect(JSON.stringify(server.requests[1])).toContain('"First."')
})

test('a task that a model on this computer began goes on', async () => {
  const local = new OpenAICompatibleProvider({ endpoint: () => undefined, notReady: '' })
  const calls = [
    ['a', 'files read', '{"path":"\\ud83d\\ude00\\ud83d"}'],
    ['b', 'look', '[1'],
  ].map(([id, name, args]) => ({ id, type: 'function', function: { name, arguments: args } }))
  const asked = {
    role: 'assistant',
    content: { role: 'assistant', content: '<think>Hm.</think>I look.', tool_calls: calls },
  } as const
  const text = (text: string) => [{ type: 'text', text }] as const
  const results = [
    { modelCallId: 'a', isError: false, content: text('fine') },
    { modelCallId: 'b', isError: true, content: text('bad') },
  ]
  const { server, model } = await start([{ text: 'Done.' }, { text: 'Done.' }])
  const start1 = [local.userMessage('Hi'), asked] as const
  await model.step(request(...start1, local.toolResultsMessage(results, ['Hurry.'])), signal)
  // The same results, when the task was resumed before they were sent.
  await model.step(request(...start1, model.toolResultsMessage(results, ['Hurry.'])), signal)
  expect(server.refusals).toEqual([])
  const [first, second] = server.requests.map(({ messages }) => messages)
  expect(first).toEqual(second)
  expect(first).toMatchObject([
    { content: 'Hi' },
    {
      content: [
        { type: 'text', text: 'I look.' },
        { type: 'tool_use', id: 'a', name: 'files_read', input: { path: '\u{1F600}\uFFFD' } },
        { type: 'tool_use', id: 'b', name: 'look', input: { _unparsed_arguments: '[1' } },
      ],
    },
    {},
  ])
})

test('half a character that the model wrote does not spoil the conversation', async () => {
  const half = { name: 'wait', input: { q: '\uD83D', 'a\\ud83d': '\\ud83d' } }
  const { server, model } = await start([{ toolCalls: [half] }, { text: 'Done.' }])
  const task = model.userMessage('Hi')
  const { assistant, toolCalls } = await model.step(request(task), signal)
  const results = toolCalls.map(({ id }) => ({ modelCallId: id, isError: false, content: [] }))
  await model.step(request(task, assistant, model.toolResultsMessage(results)), signal)
  expect(server.refusals).toEqual([])
  expect(JSON.stringify(server.requests[1])).toContain(JSON.stringify({ q: '\uFFFD', 'a\\ud83d': '\\ud83d' }))
})

test("a tool whose schema the service refuses doesn't end the task", async () => {
  const { server, model } = await start([{ text: 'One.' }, { text: 'Two.' }])
  const odd = { name: 'odd', description: 'Odd.', inputSchema: { anyOf: [{ required: ['id'] }] } }
  const asked = { ...request(model.userMessage('Hi')), tools: [wait, odd] }
  expect((await model.step(asked, signal)).text).toBe('One.')
  expect((await model.step(asked, signal)).text).toBe('Two.')
  expect(server.refusals).toHaveLength(1)
  const description = 'Odd.\nJSON Schema of its input: {"anyOf":[{"required":["id"]}]}'
  expect(server.requests[1]?.tools).toMatchObject([{ name: 'wait' }, { name: 'odd', description }])
})

test("a picture that the service can't read doesn't end the task", async () => {
  const refusal = { error: { status: 400, message: 'Could not process image' } }
  const { server, model } = await start([refusal, { text: 'Two.' }, refusal, refusal])
  const look = {
    role: 'assistant',
    content: [{ type: 'tool_use', id: '1', name: 'wait', input: {} }],
  } as const
  const image = { type: 'image', mediaType: 'image/png', dataBase64: 'AAAA' } as const
  const seen = model.toolResultsMessage([{ modelCallId: '1', isError: false, content: [image] }])
  const asked = request(model.userMessage('Hi'), look, seen)
  expect((await model.step(asked, signal)).text).toBe('Two.')
  expect(server.requests.map(sent => JSON.stringify(sent).includes('"image"'))).toEqual([true, false])
  await expect(model.step(asked, signal)).rejects.toThrow('Could not process image')
})

test('the key is read at every step, and a refused one fails with what the service said', async () => {
  let key: string | undefined
  const closed = { error: { status: 403, message: 'This account is closed for now.' } }
  const { server, model } = await start([{ text: 'Hi.' }, closed, { text: 'Hi again.' }], {
    apiKey: () => key,
  })
  const hello = request(model.userMessage('Hi'))
  expect(model.ready()).toMatchObject({ ok: false })
  await expect(model.step(hello, signal)).rejects.toMatchObject({ status: 401 })
  expect(server.refusals).toEqual([])
  key = 'wrong'
  await expect(model.step(hello, signal)).rejects.toMatchObject({ status: 401, reason: 'invalid x-api-key' })
  // So no task goes on before there is another one.
  expect(await model.isReachable(signal)).toBe(false)
  key = server.key
  expect(await model.isReachable(signal)).toBe(true)
  expect(model.ready()).toEqual({ ok: true })
  expect((await model.step(hello, signal)).text).toBe('Hi.')

  await expect(model.step(hello, signal)).rejects.toMatchObject({ status: 403 })
  expect(await model.isReachable(signal)).toBe(false)
  // The user may have mended it there, and resumed their task.
  expect((await model.step(hello, signal)).text).toBe('Hi again.')
  expect(await model.isReachable(signal)).toBe(true)
})

test('a request that the computer slept over fails at once as a lost connection', async () => {
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] })
  onTestFinished(() => void vi.useRealTimers())
  const uptime = vi.spyOn(os, 'uptime').mockReturnValue(100)
  onTestFinished(() => uptime.mockRestore())
  const { server, model } = await start([() => new Promise<never>(() => {})])
  const step = model.step(request(model.userMessage('Hi')), signal).catch((error: unknown) => error)
  await expect.poll(() => server.requests.length).toBe(1)
  uptime.mockReturnValue(4_000)
  vi.advanceTimersByTime(5_000)
  expect(classifyModelError(await step)).toBe('network')
})

test('a refusal says what it was for', async () => {
  const refusal = { category: 'cyber', explanation: null }
  const { model } = await start([{ stopReason: 'refusal', refusal }, { stopReason: 'refusal' }])
  const hello = request(model.userMessage('Hi'))
  expect(await model.step(hello, signal)).toMatchObject({ stopReason: 'refusal', refusal })
  expect((await model.step(hello, signal)).refusal).toEqual({ category: null, explanation: null })
  expect([whyStopped('stop_sequence'), whyStopped('compaction')]).toEqual(['end_turn', 'other'])
})

test('features that are off are not asked for', async () => {
  const { server, model } = await start([{}], { refusalFallback: false, progressUpdates: false })
  await model.step(request(model.userMessage('Hi')), signal)
  expect(server.requests[0]).not.toHaveProperty('fallbacks')
  expect(server.requests[0]).toMatchObject({ thinking: { display: 'omitted' } })
})
