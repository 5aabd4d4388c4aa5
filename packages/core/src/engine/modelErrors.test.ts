import Anthropic from '@anthropic-ai/sdk'
import { expect, it, onTestFinished } from 'vitest'
import { AnthropicProvider } from '../agent/AnthropicProvider.ts'
import { startAnthropicServer } from '../agent/testing/anthropicServer.ts'
import { recordedSentence } from './causeWords.ts'
import { classifyModelError, judgeFailure } from './modelErrors.ts'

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

it.each([
  [{ status: 529 }, 'wait', 'is overloaded right now. Resume to try again.'],
  [{ status: 500, message: 'Internal server error' }, 'wait', 'failed: Internal server error. Resume to'],
  [{ status: 404, message: 'model: claude-9' }, 'ask_user', 'no model "claude-9". Choose another one'],
  [{ status: 400, message: 'Your credit balance is too low.' }, 'ask_user', 'is too low. Then resume.'],
  [{ status: 400, message: 'prompt is too long: 3 tokens' }, 'ask_user', 'too long for the model. Cancel it'],
  [new SyntaxError('Unexpected end'), 'ask_user', 'failed: Unexpected end. Resume'],
  [{ status: 400, message: 'bad' }, 'give_up', 'Model request failed: bad'],
])('after %o from Claude, a task will %s', (failure, next, message) => {
  const error = failure instanceof Error ? failure : Object.assign(new Error(), failure)
  const model = new AnthropicProvider({ apiKey: () => undefined, model: 'claude-haiku-5-5' })
  const setback = judgeFailure(error, model)
  expect(setback.next).toBe(next)
  expect(recordedSentence(setback.cause)).toContain(message)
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
