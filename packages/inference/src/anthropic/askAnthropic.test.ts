import { blockMessages } from '@velmora/core'
import { expect, onTestFinished, test, vi } from 'vitest'
import { startAnthropicServer } from '../testing/anthropicServer.ts'
import type { ServedScript } from '../testing/turnServer.ts'
import { askAnthropic } from './askAnthropic.ts'

async function serve(script: ServedScript) {
  const server = await startAnthropicServer(script)
  const { fetch } = globalThis
  vi.stubGlobal('fetch', (url: string, init: RequestInit) =>
    fetch(url.replace('https://api.anthropic.com', server.origin), init),
  )
  onTestFinished(() => {
    vi.unstubAllGlobals()
    return server.close()
  })
  return { key: server.key, model: 'claude-haiku-5-5', spent: vi.fn() }
}

const question = { system: 'Be brief.', messages: [blockMessages.userMessage('Hi')], maxTokens: 100 }

test('a streamed answer tells its thoughts, why it ended and all that it used', async () => {
  const target = await serve([{ progress: ['Hm.'], text: 'Hello', stopReason: 'max_tokens' }])
  const heard: string[] = []
  const listener = {
    onText: (text: string) => heard.push(text),
    onReasoning: (text: string) => heard.push(`(${text})`),
  }
  expect(await askAnthropic(target, question, undefined, listener)).toMatchObject({
    text: 'Hello',
    reasoning: 'Hm.',
    stopReason: 'max_tokens',
    usage: { inputTokens: 1_000, outputTokens: 100, cacheWriteTokens: 30, cacheReadTokens: 200 },
  })
  expect(heard).toEqual(['(Hm.)', 'Hello'])
})

test('what an answer used is told once, also when the listener stops', async () => {
  const target = await serve([{ text: 'Whole' }, { text: 'Stopped' }])
  await askAnthropic(target, question)
  const controller = new AbortController()
  const stop = new Error('stopped')
  const listener = { onText: () => controller.abort(stop) }
  await expect(askAnthropic(target, question, controller.signal, listener)).rejects.toBe(stop)
  const [whole, stopped] = target.spent.mock.calls
  expect(whole).toEqual([target.model, expect.objectContaining({ inputTokens: 1_000, outputTokens: 100 })])
  expect(stopped).toEqual([target.model, expect.objectContaining({ inputTokens: 1_000 })])
  expect(target.spent).toHaveBeenCalledTimes(2)
})

test('a whole answer brings its calls', async () => {
  const target = await serve([{ text: 'I look.', toolCalls: [{ name: 'look', input: { at: 1 } }] }])
  expect(await askAnthropic(target, question)).toMatchObject({
    text: 'I look.',
    calls: [{ name: 'look', args: { at: 1 } }],
    stopReason: 'tool_use',
    usage: { outputTokens: 100 },
  })
})

test('what models on this computer called, and tools that found nothing to say, spoil no conversation', async () => {
  const target = await serve([{ text: 'Nothing.' }])
  const calls = ['functions.read file:0', 'b'].map(id => ({
    type: 'tool_use',
    id,
    name: 'read file',
    input: {},
  }))
  const results = calls.map(({ id }, i) => {
    return { modelCallId: id, isError: i > 0, content: [{ type: 'text', text: '' }] as const }
  })
  const messages = [
    blockMessages.userMessage('What is in it?'),
    { role: 'assistant', content: calls } as const,
    blockMessages.toolResultsMessage(results),
  ]
  expect(await askAnthropic(target, { ...question, messages })).toMatchObject({ text: 'Nothing.' })
})

test.for([
  [{ error: { status: 429, message: 'Slow down' } }, 'refused', 'Anthropic answered 429: Slow down'],
  [{ text: 'Hal', breaksOff: 'overloaded_error' }, 'stopped', 'Broken off'],
] as const)('%o fails with a reason', async ([turn, kind, message]) => {
  const target = await serve([turn])
  await expect(askAnthropic(target, question)).rejects.toMatchObject({
    kind,
    message,
  })
})
