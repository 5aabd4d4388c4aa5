import { expect, test } from 'vitest'
import { NOW, sampleTask } from '../testing/samples.ts'
import { became, step, taskDetail } from '../testing/taskDetails.ts'
import { activeTimeMs, plainAnswer } from './taskFacts.ts'

test('The clock runs on while a task is at work, since it last left the queue', () => {
  const history = [became('queued', 'planning'), became('running', 'paused'), became('queued', 'running')]
  const usage = { ...sampleTask().usage, activeMs: 60_000 }
  const at = (state: 'running' | 'paused', moments = history) =>
    activeTimeMs(
      // The third event comes 15 s after the start.
      taskDetail(sampleTask({ state, usage, createdAt: NOW }), moments),
      Date.parse(NOW) + 20_000,
    )
  expect([at('running'), at('paused'), at('running', [])]).toEqual([65_000, 60_000, 60_000])
  const startedAt = new Date(Date.parse(NOW) + 17_000).toISOString()
  const program = step('Copy', { tool: 'terminal_run', state: 'executing', startedAt, endedAt: null })
  expect(at('running', [...history, program])).toBe(62_000)
})

test('A task answers plainly when it was a question', () => {
  const evidence = [{ criterion: 'It is short', toolCallIds: [], explanation: '', accepted: true }]
  const result = { summary: ' 15 days ', verification: 'unverified', evidence: [] } as const
  const usage = { ...sampleTask().usage, toolCalls: 1 }
  expect(plainAnswer(sampleTask({ result }))).toBe('15 days')
  expect(plainAnswer(sampleTask({ result: { ...result, evidence }, usage }))).toBe('15 days')

  expect(plainAnswer(sampleTask({ result: { ...result, evidence } }))).toBeNull()
  expect(plainAnswer(sampleTask({ result, successCriteria: ['It is short'] }))).toBeNull()
  expect(plainAnswer(sampleTask({ result, state: 'failed' }))).toBeNull()
})
