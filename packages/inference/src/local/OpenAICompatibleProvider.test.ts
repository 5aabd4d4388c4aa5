import { blockMessages, type LocalEndpoint, type ModelRequest, type TranscriptMessage } from '@velmora/core'
import { recordsIn } from '@velmora/ground'
import type { JsonRecord } from '@velmora/ground/json'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { startChatServer } from '../testing/chatServer.ts'
import type { ServedScript } from '../testing/turnServer.ts'
import { readAnswer } from './chatAnswer.ts'
import { IMAGE_OMITTED, toWire } from './chatMessages.ts'
import { LACKS_MEMORY, NOT_RUNNING, TOO_LONG } from './localErrors.ts'
import { OpenAICompatibleProvider } from './OpenAICompatibleProvider.ts'

const signal = new AbortController().signal
const wait = { name: 'wait', description: 'Wait \uD83D', inputSchema: { type: 'object' } }
const request = (...messages: TranscriptMessage[]): ModelRequest => {
  return { system: 'Be brief.', tools: [wait], messages, maxTokens: 16_000, effort: 'medium' }
}

const read = (message: JsonRecord, finish_reason = 'stop') =>
  readAnswer({ choices: [{ message, finish_reason }] }, 'm')

let close = async () => {}
afterEach(() => close())

async function start(script: ServedScript, change: Partial<LocalEndpoint> = {}) {
  const server = await startChatServer(script)
  close = server.close
  const endpoint = { ...server.endpoint, baseUrl: `${server.endpoint.baseUrl}/`, ...change }
  return { server, model: new OpenAICompatibleProvider({ endpoint: () => endpoint, notReady: 'Start one.' }) }
}

test('a conversation with calls, results and notes goes through', async () => {
  const { server, model } = await start([
    {
      text: '<think>First wait.</think>Waiting.',
      progress: ['Hm.', 'I wait.'],
      toolCalls: [{ name: 'wait', input: {} }],
    },
    { text: 'Done.' },
  ])
  // A cut text may end in half a character, which the server refuses.
  const task = model.userMessage('Task: wait \uD83D')
  const first = await model.step(request(task), signal)
  expect(first).toMatchObject({ text: 'Waiting.', progress: ['I wait.'], stopReason: 'tool_use' })
  expect(first.usage).toMatchObject({ model: 'test-local-model', inputTokens: 1_000, costUsd: 0 })
  expect(first.assistant.content).toMatchObject({ content: '<think>First wait.</think>Waiting.' })

  const image = { type: 'image', mediaType: 'image/png', dataBase64: 'AA==' } as const
  const content = [{ type: 'text', text: '\uD83D' } as const, image]
  const results = first.toolCalls.map(({ id }) => ({ modelCallId: id, isError: true, content }))
  const second = await model.step(
    request(task, first.assistant, model.toolResultsMessage(results, ['Hurry.\uD83D'])),
    signal,
  )
  expect(second).toMatchObject({ text: 'Done.', stopReason: 'end_turn' })
  expect(server.requests[1]).toMatchObject({
    max_tokens: 8_192,
    tool_choice: 'auto',
    parallel_tool_calls: false,
  })
  expect(server.requests[1]?.messages).toMatchObject([
    { role: 'system', content: 'Be brief.' },
    { role: 'user', content: 'Task: wait \uFFFD' },
    { role: 'assistant', tool_calls: [{ id: 'call_0_0' }] },
    { role: 'tool', tool_call_id: 'call_0_0', content: `Error: \uFFFD\n${IMAGE_OMITTED}` },
    { role: 'user', content: 'Velmora note: Hurry.\uFFFD' },
  ])
})

test('broken arguments are told to the tool check and do not spoil the conversation', async () => {
  const { model } = await start([{ text: 'Sorry.' }])
  const calls = ['{"path":"a"}', '[1]', '', '{"path":"a'].map(args => ({
    function: { name: 'wait', arguments: args },
  }))
  const broken = read({ tool_calls: calls }, 'length')
  expect(broken.stopReason).toBe('max_tokens')
  expect(broken.calls.map(call => call.args)).toEqual([
    { path: 'a' },
    { _unparsed_arguments: '[1]' },
    {},
    { _unparsed_arguments: '{"path":"a' },
  ])
  const results = broken.calls.map(({ id }) => ({ modelCallId: id, isError: true, content: [] }))
  const messages = [
    model.userMessage('Hi'),
    { role: 'assistant', content: broken.message } as const,
    model.toolResultsMessage(results),
  ]
  expect((await model.step(request(...messages), signal)).text).toBe('Sorry.')
})

test('the call with which thoughts end is made where nothing was said, and no other one', () => {
  const written = (path: string) =>
    `<tool_call>\n{"name": "wait", "arguments": {"path": "${path}"}}\n</tool_call>`
  const thoughts = `I could ${written('a')}\nNo, better:\n${written('b')}`
  const offered = (message: JsonRecord) =>
    readAnswer({ choices: [{ message, finish_reason: 'stop' }] }, 'm', { tools: [wait] })
  const { calls, message } = offered({ content: '', reasoning_content: thoughts })
  expect(calls.map(({ args }) => args)).toEqual([{ path: 'b' }])
  expect(message).toMatchObject({ content: null, thought: expect.stringMatching(/^I could .*No, better:$/s) })
  expect(offered({ content: 'Hi.', reasoning_content: thoughts }).calls).toEqual([])
  expect(offered({ content: '', reasoning_content: `${thoughts}\nOr not.` }).calls).toEqual([])
})

test('a long request is read first, and tells how far that is; what is read ahead gives way to it', async () => {
  const { server, model } = await start([{ text: 'Done.' }])
  const shares: number[] = []
  const hello = request(model.userMessage('Hi '.repeat(500)))
  const ahead = model.readAhead(hello, signal).catch(() => 'gave way')
  expect((await model.step(hello, signal, share => shares.push(share))).text).toBe('Done.')
  expect(shares).toEqual([0, 0.5, 1])
  expect(await ahead).toBe('gave way')
  expect(server.requests).toHaveLength(1)
})

test('a conversation begun with another provider is translated', () => {
  const text = { type: 'text', text: 'Look.' } as const
  const image = { type: 'image', mediaType: 'image/png', dataBase64: 'AA==' } as const
  const results = [
    { modelCallId: '1', isError: true, content: [text] },
    { modelCallId: '2', isError: false, content: [text, image] },
  ]
  const call = { type: 'tool_use', id: '1', name: 'wait', input: { seconds: 1 } }
  const transcript: TranscriptMessage[] = [
    blockMessages.operatorNote('Stop.'),
    { role: 'assistant', content: [{ type: 'thinking', thinking: 'Hm.' }, text, call] },
    blockMessages.toolResultsMessage(results, ['Hurry.']),
  ]
  expect(transcript.flatMap(toWire)).toEqual([
    { role: 'user', content: 'Velmora note: Stop.' },
    {
      role: 'assistant',
      content: 'Look.',
      tool_calls: [{ id: '1', type: 'function', function: { name: 'wait', arguments: '{"seconds":1}' } }],
    },
    { role: 'tool', tool_call_id: '1', content: 'Error: Look.' },
    { role: 'tool', tool_call_id: '2', content: `Look.\n${IMAGE_OMITTED}` },
    { role: 'user', content: 'Velmora note: Hurry.' },
  ])
})

test('a model whose chat template leaves out its steps reads them as text', async () => {
  const server = await startChatServer(Array(2).fill({ text: 'Done.' }), 32_768, 'No step in sight.')
  close = server.close
  const endpoint = { ...server.endpoint, model: 'forgetful' }
  const model = new OpenAICompatibleProvider({ endpoint: () => endpoint, notReady: '' })
  const tool_calls = [{ id: 'a', function: { name: 'wait', arguments: '{"seconds":1}' } }]
  const called = { role: 'assistant', content: read({ content: 'I wait.', tool_calls }).message } as const
  const results = model.toolResultsMessage([{ modelCallId: 'a', isError: false, content: [] }])
  const step = () => model.step(request(model.userMessage('Hi'), called, results), signal)
  vi.spyOn(globalThis, 'fetch').mockRejectedValueOnce(new Error('The server is busy.'))
  await step()
  await step()
  expect(recordsIn(server.requests[1] ?? {}, 'messages').slice(2)).toEqual([
    {
      role: 'assistant',
      content: 'I wait.\n<tool_call>\n{"name": "wait", "arguments": {"seconds":1}}\n</tool_call>',
    },
    { role: 'user', content: 'Result of your call:\n' },
  ])
})

test('a tool whose schema the server refuses costs neither the task nor the other tools', async () => {
  const { server, model } = await start([{ text: 'One.' }, { text: 'Two.' }])
  const text = { type: 'string', maxLength: 2_000 }
  const schemas = {
    plain: { type: 'object', properties: { maxLength: text, list: { type: 'array', maxItems: 5_000 } } },
    odd: { type: 'object', properties: { any: true } },
    wide: { type: 'object', properties: { a: { type: 'string', minLength: 2_000 } } },
  }
  const ask = async (...names: (keyof typeof schemas)[]) => {
    const tools = names.map(name => ({ name, description: name, inputSchema: schemas[name] }))
    return (await model.step({ ...request(model.userMessage('Hi')), tools }, signal)).text
  }
  expect(await ask('plain', 'odd')).toBe('One.')
  expect(server.requests[0]?.tools).toMatchObject([
    { function: { parameters: { properties: { maxLength: { type: 'string' }, list: { type: 'array' } } } } },
    { function: { description: expect.stringContaining('"any":true'), parameters: { type: 'object' } } },
  ])
  expect(JSON.stringify(server.requests[0])).not.toMatch(/2000|5000/)
  expect(await ask('plain', 'odd', 'wide')).toBe('Two.')
  expect(server.requests[1]?.tools).toMatchObject([{ function: { parameters: { properties: {} } } }, {}, {}])
})

test('a model that wants to answer everything the user says gets its turns', async () => {
  const message = 'Jinja Exception: conversation roles must alternate user and assistant roles'
  const { server, model } = await start([{ error: { status: 500, message } }, { text: 'Done.' }])
  const called = { role: 'assistant', content: read({ tool_calls: [{ id: 'a' }] }).message } as const
  const results = model.toolResultsMessage([{ modelCallId: 'a', isError: false, content: [] }], ['Hurry.'])
  const messages = [model.userMessage('Hi'), model.operatorNote('Stop.'), called, results]
  expect((await model.step(request(...messages), signal)).text).toBe('Done.')
  const roles = recordsIn(server.requests[1] ?? {}, 'messages').map(({ role }) => role)
  expect(roles).toEqual(['system', 'user', 'assistant', 'user', 'assistant', 'tool', 'assistant', 'user'])
})

test('what the server could not read is asked for again, and in the end told in plain words', async () => {
  const garbled = {
    error: { status: 500, message: 'Unexpected empty grammar stack after accepting piece: {' },
  }
  const { server, model } = await start([garbled, garbled, { text: 'Done.' }, garbled, garbled, garbled])
  const hello = request(model.userMessage('Hi'))
  expect((await model.step(hello, signal)).text).toBe('Done.')
  const error = await model.step(hello, signal).catch((error: unknown) => error)
  expect(model.explainError(error)?.message).toMatch(/^The local model wrote something that can't be read/)
  expect(server.requests).toHaveLength(6)
})

test('after an answer without a word, a model is asked not to think first, and for a shorter one', async () => {
  const { server, model } = await start([{ progress: ['Hm.'], stopReason: 'max_tokens' }, { text: 'Done.' }])
  const task = model.userMessage('Hi')
  const { assistant, gotNowhere } = await model.step(request(task), signal)
  expect(gotNowhere).toBe('thinks')
  await model.step(request(task, assistant, model.userMessage('Go on.')), signal)
  expect(server.requests).toMatchObject([
    { max_tokens: 8_192 },
    { max_tokens: 2_048, chat_template_kwargs: { enable_thinking: false } },
  ])
  expect(server.requests[0]).not.toHaveProperty('chat_template_kwargs')
})

test('failures that the user can mend pause the task with what to do', async () => {
  const { server, model } = await start([
    ...Array(2).fill({ error: { status: 400, message: 'the request exceeds the available context size' } }),
    { error: { status: 503, message: 'Loading model' } },
    { error: { status: 400, message: 'Invalid schema' } },
  ])
  const explain = async (provider = model) => {
    const error = await provider
      .step(request(model.userMessage('Hi')), signal)
      .catch((error: unknown) => error)
    return provider.explainError(error)?.message
  }
  expect(await explain()).toBe(TOO_LONG)
  const cramped = { ...server.endpoint, lacksMemory: true }
  expect(await explain(new OpenAICompatibleProvider({ endpoint: () => cramped, notReady: '' }))).toBe(
    LACKS_MEMORY.message,
  )
  expect(await explain()).toBe('The local model is still loading. Resume in a moment.')
  expect(await explain()).toBeUndefined()

  const endpoint = { ...server.endpoint, apiKey: 'old' }
  expect(await explain(new OpenAICompatibleProvider({ endpoint: () => endpoint, notReady: '' }))).toBe(
    NOT_RUNNING,
  )
  const none = new OpenAICompatibleProvider({ endpoint: () => undefined, notReady: 'Start one.' })
  expect([none.model, none.ready()]).toEqual([
    'local',
    { ok: false, reason: 'Start one.', passes: 'model_off' },
  ])
  expect(await explain(none)).toBe(NOT_RUNNING)
  const trouble = () => 'Close some programs.'
  const wanted = new OpenAICompatibleProvider({ endpoint: () => undefined, notReady: '', trouble })
  expect([wanted.ready(), await explain(wanted)]).toMatchObject([{ reason: trouble() }, trouble()])
  await close()
  expect(await explain()).toBe(NOT_RUNNING)
})

test('a step ends when its task is stopped, or its time is up and the server has nothing in work', async () => {
  let delayMs = 60_000
  const { server, model } = await start([() => ({ text: 'Late.', delayMs })])
  const controller = new AbortController()
  const step = model.step(request(model.userMessage('Hi')), controller.signal)
  controller.abort(new Error('paused'))
  await expect(step).rejects.toThrow('paused')

  const hasty = new OpenAICompatibleProvider({ endpoint: () => server.endpoint, notReady: '', timeoutMs: 20 })
  await expect(hasty.step(request(model.userMessage('Hi')), signal)).rejects.toThrow('took too long')
  delayMs = 200
  vi.stubGlobal('fetch', async () => new Response('llamacpp:requests_processing 1'))
  onTestFinished(() => void vi.unstubAllGlobals())
  expect((await hasty.step(request(model.userMessage('Hi')), signal)).text).toBe('Late.')
})
