import Anthropic from '@anthropic-ai/sdk'
import { expect, it, onTestFinished } from 'vitest'
import { AnthropicProvider } from '../agent/AnthropicProvider.ts'
import { startAnthropicServer } from '../agent/testing/anthropicServer.ts'
import { classifyModelError } from './modelErrors.ts'

it.each([
  [{ status: 401 }, 'auth'],
  [{ status: 429 }, 'rate_limit'],
  [{ status: 503 }, 'overloaded'],
  [{ status: 413, message: 'network' }, 'bad_request'],
  [{ status: 500 }, 'other'],
  [{ status: 500, type: 'api_error' }, 'other'],
  [new TypeError('fetch failed'), 'network'],
  [Object.assign(new Error('request'), { cause: { code: 'ECONNRESET' } }), 'network'],
  [new Error('Connection error.'), 'network'],
  ['odd', 'other'],
])('%o is told as %s', (error, kind) => {
  expect(classifyModelError(error)).toBe(kind)
})

it("knows what Anthropic's library makes of a service that is busy, slow or out of reach", async () => {
  const server = await startAnthropicServer([
    { breaksOff: 'overloaded_error' },
    { breaksOff: 'api_error' },
    { text: 'I', endsEarly: true },
    { delayMs: 60_000 },
  ])
  onTestFinished(server.close)
  const kindOfFailure = (timeout = 60_000) => {
    const client = new Anthropic({ apiKey: server.key, baseURL: server.origin, maxRetries: 0, timeout })
    const model = new AnthropicProvider({ apiKey: () => undefined, model: 'claude-haiku-5-5', client })
    const request = { system: 'S', tools: [], messages: [model.userMessage('Hi')], maxTokens: 1 }
    const step = model.step({ ...request, effort: 'low' }, new AbortController().signal)
    return step.then(() => 'none', classifyModelError)
  }
  expect(await kindOfFailure()).toBe('overloaded')
  expect(await kindOfFailure()).toBe('overloaded')
  expect(await kindOfFailure()).toBe('network')
  expect(await kindOfFailure(20)).toBe('network')
  await server.close()
  expect(await kindOfFailure()).toBe('network')
})
