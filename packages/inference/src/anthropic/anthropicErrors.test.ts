import { classifyModelError, judgeFailure, recordedSentence } from '@velmora/core'
import { expect, it, onTestFinished } from 'vitest'
import { ModelFailure } from '../ModelFailure.ts'
import { startAnthropicServer } from '../testing/anthropicServer.ts'
import { AnthropicProvider } from './AnthropicProvider.ts'

it.each([
  [{ status: 529, message: '' }, 'wait', 'is overloaded right now. Resume to try again.'],
  [
    { status: 500, message: 'Internal server error' },
    'wait',
    'answered 500: Internal server error. Resume to',
  ],
  [{ status: 404, message: 'model: claude-9' }, 'ask_user', 'no model "claude-9". Choose another one'],
  [{ status: 400, message: 'Your credit balance is too low.' }, 'ask_user', 'is too low. Then resume.'],
  [{ status: 400, message: 'prompt is too long: 3 tokens' }, 'ask_user', 'too long for the model. Cancel it'],
  [{ status: 400, message: 'bad' }, 'give_up', 'Anthropic answered 400: bad'],
])('after %o from Claude, a task will %s', (failure, next, message) => {
  const { status, message: reason } = failure
  const refusal = { status, text: reason }
  const error = new ModelFailure('refused', `Anthropic answered ${status}: ${reason}`, { reason, refusal })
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
    const place = { apiKey: () => server.key, model: 'claude-haiku-5-5', baseURL: server.origin }
    const model = new AnthropicProvider({ ...place, maxRetries: 0, timeoutMs: timeout })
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
