import { expect, test } from 'vitest'
import { sampleTask } from '../testing/samples.ts'
import { conversationsOf } from './conversations.ts'

test('A conversation stands once in the list, under its first request, and leads to its latest message', () => {
  const begun = { id: 'long-ago', title: 'Plan the party' }
  const tasks = [
    sampleTask({ id: 'c', title: 'And drinks?', follows: 'gone', conversation: begun }),
    sampleTask({ id: 'other', title: 'Call Ana' }),
    sampleTask({ id: 'b', title: 'By month', follows: 'a' }),
    sampleTask({ id: 'a', title: 'Sort the invoices' }),
  ]
  expect(conversationsOf(tasks, 3).map(({ title, task, messages }) => [title, task.id, messages])).toEqual([
    ['Plan the party', 'c', ['c']],
    ['Call Ana', 'other', ['other']],
    ['Sort the invoices', 'b', ['b', 'a']],
  ])
})

test('The finished runs of a schedule are one entry, beside those that still need the user', () => {
  const origin = { kind: 'schedule', scheduleId: 'hourly' } as const
  const tasks = [
    sampleTask({ id: 'run4', origin, state: 'running' }),
    sampleTask({ id: 'run3', origin, state: 'awaiting_approval' }),
    sampleTask({ id: 'run2', origin, state: 'completed' }),
    sampleTask({ id: 'run1', origin, state: 'failed' }),
  ]
  expect(conversationsOf(tasks, 9).map(({ messages }) => messages)).toEqual([
    ['run4', 'run2', 'run1'],
    ['run3'],
  ])
})
