import { homedir } from 'node:os'
import { expect, it } from 'vitest'
import { call, finish } from '../engine/testing/openEngine.ts'
import { testEngine } from '../engine/testing/testEngine.ts'
import { testTool } from '../testing/testTools.ts'

it('reads again what a program gave in the home folder without asking as if it would run again', async () => {
  const targets = [
    { kind: 'command', value: 'node' },
    { kind: 'path', value: homedir() },
  ] as const
  const { engine } = await testEngine({
    script: [call('run', {}), finish('Renamed.'), call('task_earlier', { number: '1.1' }), finish('Undone.')],
    tools: [testTool('run', { class: 'execute', action: { targets } })],
  })
  const { id } = engine.createTask({ intent: 'Rename my files' })
  await engine.idle()
  engine.decideApproval(engine.listPendingApprovals()[0]?.id ?? '', 'approve', { kind: 'local' })
  await engine.idle()
  const reply = engine.createTask({ intent: 'Take that back', follows: id })
  await engine.idle()
  expect(engine.listPendingApprovals()).toEqual([])
  expect(engine.getTaskDetail(reply.id)?.toolCalls[0]?.state).toBe('succeeded')
})
