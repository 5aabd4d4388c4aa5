import { describe, expect, test } from 'vitest'
import type { TaskDetailView } from '../../../src/shared/bridge/index.ts'
import { sampleApproval, sampleTask, sampleToolCall } from '../../testing/samples.ts'
import { became, type Moment, said, step, taskDetail } from '../../testing/taskDetails.ts'
import { buildTimeline, condenseTimeline, type TimelineItem } from './buildTimeline.ts'
import { approvalOutcome } from './TimelineStep.tsx'

const items = (moments: readonly Moment[], others: Partial<TaskDetailView> = {}) =>
  buildTimeline(taskDetail(sampleTask(), moments, others))

/** An item in a few words. */
const words = (item: TimelineItem) => {
  switch (item.kind) {
    case 'action':
      return ['step', item.call.tool, ...item.notes].join(' | ')
    case 'question':
      return `${item.question} ${item.open ? 'open' : item.answer}`
    default:
      return item.text
  }
}

const about = (toolCallId: string, message: string): Moment => ({
  kind: 'note',
  data: { toolCallId, message },
})
const asked = (toolCallId: string, question: string): Moment => ({
  kind: 'clarification.requested',
  data: { toolCallId, question },
})

test('A step stands where it was proposed and takes in what is noted about it later', () => {
  const again: Moment = { kind: 'tool.proposed', data: { toolCallId: 'a' } }
  const approval = sampleApproval({ toolCallId: 'a' })
  const built = items(
    [
      { id: 'a', tool: 'files_read' },
      again,
      { kind: 'tool.finished', data: { toolCallId: 'a' } },
      { id: 'b', tool: 'task_note' },
      about('a', '3 of 5 files'),
      about('a', ''),
      about('b', 'never shown'),
      about('gone', 'Delegated to Clerk: Read it'),
      about('gone', ''),
      { kind: 'tool.proposed', data: { toolCallId: 'not here yet' } },
      { kind: 'lock', data: { released: true, reason: 'idle' } },
      { kind: 'lock', data: { released: true, resources: ['browser'] } },
      { kind: 'error', data: {} },
    ],
    { approvals: [approval] },
  )
  expect(built.map(words)).toEqual([
    'step | files_read | 3 of 5 files | ',
    'Delegated to Clerk: Read it',
    'Gave back the mouse and keyboard (not needed for a minute)',
    'Something went wrong.',
  ])
  expect(built[0]).toMatchObject({ approvals: [approval] })
})

test('A question shows its answer, or that it is open', () => {
  const toolCalls = [
    sampleToolCall({ id: 'a', resultText: '[succeeded]\nThe user answered: Lisbon \n' }),
    sampleToolCall({ id: 'b', state: 'awaiting_answer', resultText: null }),
  ]
  const built = items([asked('a', 'Which city?'), asked('b', ''), asked('gone', 'Why?')], { toolCalls })
  expect(built.map(words)).toEqual(['Which city? Lisbon', 'The agent asked a question. open', 'Why? null'])
})

describe('changes of state', () => {
  test.each([
    ['queued', 'planning', null, 'Started working'],
    ['planning', 'running', null, undefined],
    ['paused', 'queued', null, 'Resumed'],
    ['waiting_for_resource', 'queued', null, 'Ready to continue'],
    ['running', 'paused', 'The disk is full.', 'Paused — The disk is full.'],
    ['running', 'waiting_for_resource', null, 'Waiting'],
    ['running', 'failed', null, 'Failed'],
    ['running', 'awaiting_approval', 'Delete 2 files', undefined],
  ] as const)('%s to %s (%s)', (from, to, reason, text) => {
    expect(items([became(from, to, reason)]).map(words)).toEqual(text ? [text] : [])
  })
})

test('Routine and repeated messages are left out', () => {
  const done = step('', { id: 'done', tool: 'task_complete' })
  const built = items([
    { kind: 'task.created', data: { execution: 'foreground' } },
    became('queued', 'planning'),
    said('Done.'),
    became('planning', 'running'),
    became('paused', 'queued'),
    said(' Done.\n', true),
    { id: 'refused', tool: 'task_complete', state: 'failed' },
    done,
    said('Done.'),
    became('running', 'paused', 'Busy.'),
    became('paused', 'queued'),
    became('queued', 'running'),
    became('running', 'paused', 'Busy.'),
    became('running', 'completed'),
  ])
  expect(built).toHaveLength(13)
  expect(condenseTimeline(built).map(words)).toEqual([
    'Done.',
    'step | task_complete',
    'Done.',
    'Paused — Busy.',
  ])
})

test.each([
  [{ state: 'pending' }, 'Waiting for your approval (below).'],
  [{ state: 'approved', decidedBy: { kind: 'remote', deviceId: 'd' } }, 'Approved from another device.'],
  [{ state: 'rejected', note: 'Only to Maria' }, 'Rejected by you: “Only to Maria”'],
  [{ state: 'superseded' }, 'It needed no answer any more.'],
] as const)('The newest request to approve decides what a step says: %j', (fields, text) => {
  expect(approvalOutcome([sampleApproval({ state: 'expired' }), sampleApproval(fields)])).toBe(text)
})
