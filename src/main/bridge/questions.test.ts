import { SqliteStore, ToolRegistry } from '@velmora/core'
import { sampleCall, sampleTask } from '@velmora/core/testing'
import { expect, test } from 'vitest'
import { openQuestions } from './questions.ts'

test('lists what waiting tasks ask, the oldest question first', async () => {
  const store = await SqliteStore.open(':memory:')
  const ask = (task: string, state: 'paused' | 'cancelled', endedAt: string, control: object) => {
    store.insertTask(sampleTask(task, { state }))
    const resultData = { control: { kind: 'ask_user', ...control } }
    store.insertToolCall(
      sampleCall(`${task}-call`, { taskId: task, state: 'awaiting_answer', endedAt, resultData }),
    )
  }
  const options = ['a', ' ', 'b', 'c', 'd', 'e', 'f', 'g']
  ask('later', 'paused', '2026-01-01T10:00:00.000Z', { question: 'Which one?', options })
  ask('earlier', 'paused', '2026-01-01T09:00:00.000Z', { question: ' ' })
  ask('over', 'cancelled', '2026-01-01T08:00:00.000Z', { question: 'Still there?' })

  expect(openQuestions({ store, registry: new ToolRegistry() })).toMatchObject([
    { taskId: 'earlier', question: 'The agent has a question for you.', options: [] },
    { taskId: 'later', question: 'Which one?', options: ['a', 'b', 'c', 'd', 'e', 'f'] },
  ])
  store.close()
})
