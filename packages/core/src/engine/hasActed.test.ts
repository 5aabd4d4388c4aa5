import { expect, it } from 'vitest'
import { passTime, testState } from '../schedule/testRun.ts'
import { answer, testTool } from '../testing/testTools.ts'
import { call, finish, specialist } from './testing/openEngine.ts'
import { testEngine } from './testing/testEngine.ts'

const look = testTool('look')
const fails = testTool('fails', { run: () => answer('', { ok: false, error: 'No such folder.' }) })
const tests = testTool('tests', { run: () => answer('', { ok: false, data: { exitCode: 1 } }) })
const asks = call('agents_delegate', { agent: 'clerk', goal: 'Sort it' })

it.each([
  [
    'a task that only announced what it would do',
    [{ text: 'I will.' }, { text: 'I will.' }, { text: 'I will.' }],
    true,
  ],
  ['one that claims to be done', [finish('Done! I checked every file.')], true],
  ['one that said so on the way', [call('task_note', { message: 'At it.' }), finish('Done.')], true],
  ['one whose only step failed', [call('fails'), finish('Done.')], true],
  ['one that ran tests which fail', [call('tests'), finish('Two fail.')], undefined],
  ['one that looked', [call('look'), finish('Two files.')], undefined],
  ['one whose specialist only talked', [asks, finish('Sorted.')], true],
])('tells of %s whether anything was done', async (_, script, onlyAnswered) => {
  const { engine } = await testEngine({
    scripts: { operator: script, clerk: [finish('Sorted.')] },
    agents: [specialist('clerk')],
    tools: [look, fails, tests],
  })
  const { id } = engine.createTask({ intent: 'Sort it' })
  await engine.idle()
  const { task } = engine.getTaskDetail(id) ?? {}
  expect(task?.state).toBe('completed')
  expect(task?.result?.onlyAnswered).toBe(onlyAnswered)
})

it('says of a task that claims a change which the user rejected that not everything was done, and fails its test run', async () => {
  const write = testTool('write', {
    class: 'write_local',
    category: 'connection',
    action: { summary: 'Correct the date' },
  })
  const script = [call('look'), call('write'), finish('I corrected the date.')]
  const { engine } = await testEngine({
    script,
    tools: [look, write],
  })
  const { id } = engine.createTask({ intent: 'Correct the date' })
  await engine.idle()
  engine.decideApproval(engine.listPendingApprovals()[0]?.id ?? '', 'reject', { kind: 'local' })
  await engine.idle()
  const { task = null } = engine.getTaskDetail(id) ?? {}
  expect(task).toMatchObject({
    state: 'completed',
    stateReason: 'Not everything was done: Correct the date (rejected by you).',
  })
  expect(passTime({}, task, new Date())).toBeNull()
  expect(testState({ testTaskId: id }, task)).toMatchObject({ state: 'failed', detail: task?.stateReason })
})
