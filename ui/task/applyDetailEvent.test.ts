import { expect, test } from 'vitest'
import type { AppEvent, TaskDetailView } from '../../src/shared/bridge/index.ts'
import { minutesAgo, sampleApproval, sampleEvent, sampleTask, sampleToolCall } from '../testing/samples.ts'
import { applyDetailEvent } from './applyDetailEvent.ts'

const task = sampleTask({ state: 'paused', updatedAt: minutesAgo(5) })
const taskId = task.id
const child = sampleTask({ parentId: taskId, updatedAt: minutesAgo(5) })
const DETAIL: TaskDetailView = {
  task,
  agentName: 'Velmora',
  toolCalls: [sampleToolCall({ taskId, seq: 2 })],
  approvals: [sampleApproval({ taskId, id: 'b' }), sampleApproval({ taskId, id: 'a' })],
  events: [sampleEvent({ taskId, seq: 1 }), sampleEvent({ taskId, seq: 3 })],
  subtasks: [child],
  earlier: [],
  followUps: [],
}
const apply = (event: AppEvent) => applyDetailEvent(DETAIL, event, taskId)

test('What concerns the task finds its place', () => {
  const seqs = (list: readonly { readonly seq: number }[]) => list.map(({ seq }) => seq)
  expect(seqs(apply({ type: 'task.event', event: sampleEvent({ taskId, seq: 2 }) }).events)).toEqual([
    1, 2, 3,
  ])
  expect(seqs(apply({ type: 'task.event', event: sampleEvent({ taskId, seq: 4 }) }).events)).toEqual([
    1, 3, 4,
  ])

  const toolCall = sampleToolCall({ taskId, seq: 1 })
  expect(seqs(apply({ type: 'toolcall.updated', toolCall }).toolCalls)).toEqual([1, 2])
  const approval = sampleApproval({ taskId, id: 'b', state: 'approved' })
  expect(apply({ type: 'approval.updated', approval }).approvals).toEqual([approval, DETAIL.approvals[1]])

  const second = sampleTask({ parentId: taskId })
  const ended = { ...child, state: 'failed', updatedAt: minutesAgo(1) } as const
  expect(apply({ type: 'task.updated', task: second }).subtasks).toEqual([child, second])
  expect(apply({ type: 'task.updated', task: ended }).subtasks).toEqual([ended])
})

test('A change counts although the clock was set back meanwhile', () => {
  const done = { ...task, state: 'completed', updatedAt: minutesAgo(600) } as const
  const childDone = { ...child, state: 'completed', updatedAt: minutesAgo(600) } as const
  expect(apply({ type: 'task.updated', task: done }).task).toBe(done)
  expect(apply({ type: 'task.updated', task: childDone }).subtasks).toEqual([childDone])
})

test.each<[string, AppEvent]>([
  ['an event twice', { type: 'task.event', event: sampleEvent({ taskId, seq: 1 }) }],
  ['an event of another task', { type: 'task.event', event: sampleEvent({ seq: 9 }) }],
  ['a call of another task', { type: 'toolcall.updated', toolCall: sampleToolCall() }],
  ['an approval of another task', { type: 'approval.updated', approval: sampleApproval() }],
  ['another task', { type: 'task.updated', task: sampleTask() }],
  ['something else', { type: 'settings.changed' }],
])('%s changes nothing, not even the value', (_, event) => {
  expect(apply(event)).toBe(DETAIL)
})
