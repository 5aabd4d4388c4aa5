import type { ModelRequest, ModelStep, TranscriptMessage } from '@velmora/core'
import { afterEach, expect, test, vi } from 'vitest'
import { testModelFromEnv } from './testModel.ts'

afterEach(() => vi.unstubAllEnvs())

/** Every call or text of a task with this request, up to its end. */
async function run(intent: string) {
  vi.stubEnv('VELMORA_TEST_MODEL', 'steps')
  const model = testModelFromEnv(false, { warn: () => {} })
  if (!model) throw new Error('There is no test model.')
  const messages: TranscriptMessage[] = [model.userMessage(intent)]
  const seen: unknown[] = []
  let step: ModelStep
  do {
    const request: ModelRequest = { system: '', tools: [], messages, maxTokens: 1, effort: 'low' }
    step = await model.step(request, new AbortController().signal)
    messages.push(step.assistant)
    seen.push(step.toolCalls[0]?.input ?? step.text)
  } while (step.toolCalls[0] && step.toolCalls[0].name !== 'task_complete')
  return seen
}

const script = (text: string) =>
  `Go [test-script:${Buffer.from(text).toString('base64url')}] [test-steps:1:1]`
const finished = (summary: string) => ({ outcome: 'done', summary, evidence: [] })

test.each([
  [
    '[test-steps:2:5]',
    [
      { message: 'Test step 1 of 2 done.' },
      { message: 'Test step 2 of 2 done.' },
      finished('Finished 2 test steps.'),
    ],
  ],
  ['[test-steps:0:10]', [finished('Finished 0 test steps.')]],
  [
    script('[{"tool":"files_read","input":{"path":"ä"}}]'),
    [{ path: 'ä' }, finished('Finished 1 scripted steps.')],
  ],
  [script('{'), ['The test script could not be read.']],
  ['Hello', ['The test model only runs requests that contain [test-steps:N:MS] or [test-script:…].']],
])('%s', async (intent, expected) => {
  expect(await run(intent)).toEqual(expected)
})

test('only a development build that asks for it has a test model', () => {
  const warn = vi.fn()
  vi.stubEnv('VELMORA_TEST_MODEL', 'Steps')
  expect(testModelFromEnv(false, { warn })).toBeUndefined()
  vi.stubEnv('VELMORA_TEST_MODEL', 'steps')
  expect(testModelFromEnv(true, { warn })).toBeUndefined()
  expect(warn.mock.calls).toEqual([['VELMORA_TEST_MODEL is ignored in a packaged build']])
})
