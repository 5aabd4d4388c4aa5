import { expect, it } from 'vitest'
import { call, finish } from './testing/openEngine.ts'
import { testEngine } from './testing/testEngine.ts'
import { answer, testTool } from './testing/testTools.ts'

const here = { kind: 'local' } as const

it('runs a task from a plain request to a result graded by the evidence that it cites', async () => {
  const written: unknown[] = []
  const { engine, store } = await testEngine({
    script: [
      call('look'),
      call('write', { text: 'hello' }),
      finish('Wrote it.', 'The note is written', 'The mail is sent'),
    ],
    tools: [
      testTool('look', { run: () => answer('an empty folder') }),
      testTool('write', {
        class: 'write_local',
        run: ({ text }) => {
          written.push(text)
          return answer('written', { verification: { passed: true, method: 're-read', detail: 'same' } })
        },
      }),
    ],
  })
  const { id } = engine.createTask({ intent: '  Write   a note ', successCriteria: ['The note is written'] })
  await engine.idle()
  expect(engine.getTaskDetail(id)?.task).toMatchObject({
    title: 'Write a note',
    state: 'awaiting_approval',
    stateReason: 'Waiting for your approval: Use write',
  })
  expect(written).toEqual([])

  const [approval] = engine.listPendingApprovals()
  engine.decideApproval(approval?.id ?? '', 'approve', here)
  await engine.idle()
  expect(written).toEqual(['hello'])
  const detail = engine.getTaskDetail(id)
  expect(detail?.task).toMatchObject({
    state: 'completed',
    stateReason: 'Verified: 1 of 1 criteria checked against recorded results.',
    result: { summary: 'Wrote it.', verification: 'verified' },
    usage: { modelCalls: 3, toolCalls: 3 },
  })
  // The last call from its proposal to the end of the task.
  expect(detail?.events.slice(-7).map(event => event.kind)).toEqual([
    'usage',
    'tool.proposed',
    'tool.decision',
    'tool.started',
    'tool.finished',
    'task.state',
    'verification',
  ])
  expect(store.listMessages(id)).toHaveLength(6)
})
