import { expect, it } from 'vitest'
import type { TaskCause } from '../types/taskCause.ts'
import { recordedSentence } from './causeWords.ts'
import { whyPaused } from './whyPaused.ts'

const SPENT = { usedUsd: 2, ofUsd: 2 }

it.each<[TaskCause, recorded: string, told: string]>([
  [{ kind: 'paused_by_user' }, 'Paused by you.', ''],
  [
    { kind: 'stopped', source: 'device', reason: 'remote: Ana’s phone' },
    'Stopped: remote: Ana’s phone',
    'Stopped from another device.',
  ],
  [
    { kind: 'desktop_away', reason: 'the screen is locked' },
    'Paused: the screen is locked. Resume when you are back.',
    'The screen is locked. Resume when you are back.',
  ],
  [
    { kind: 'budget', limit: 'steps', used: 60, of: 60 },
    'Step limit reached: 60 of 60 model steps. Raise the budget or resume to continue.',
    'Step limit reached: 60 of 60 model steps. Resume to let it go on.',
  ],
  [
    { kind: 'budget', limit: 'task_cost', usedUsd: 0.06, ofUsd: 0.05 },
    'Task budget reached: $0.06 of $0.05. Raise the budget or resume to continue.',
    'Spending limit reached: $0.06 of $0.05. Resume to let it spend more.',
  ],
  [
    { kind: 'budget', limit: 'agent_day', agentId: 'clerk', agentName: 'Clerk', ...SPENT },
    "Clerk's daily budget reached: $2.00 of $2.00. Raise the budget or resume to continue.",
    "Clerk's daily budget reached: $2.00 of $2.00. Raise it in Agents, or resume tomorrow.",
  ],
  [
    { kind: 'budget', limit: 'agent_day', agentId: 'operator', agentName: 'Velmora', ...SPENT },
    "Velmora's daily budget reached: $2.00 of $2.00. Raise the budget or resume to continue.",
    "Velmora's daily budget reached: $2.00 of $2.00. Raise it in Settings → Autonomy & budgets, or resume tomorrow.",
  ],
  [
    { kind: 'resource', resource: 'browser', holder: 'Invoices' },
    'Waiting for browser: in use by "Invoices".',
    'Waiting for the browser: in use by "Invoices".',
  ],
])('%j', (cause, recorded, told) => {
  expect(recordedSentence(cause)).toBe(recorded)
  expect(whyPaused({ stateReason: recorded, cause })).toBe(told)
})

it('tells as it was recorded what an earlier version paused', () => {
  expect(whyPaused({ stateReason: 'The approval request expired. Resume to ask again.' })).toBe(
    'The approval request expired. Resume to ask again.',
  )
})
