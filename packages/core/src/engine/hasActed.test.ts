import { expect, it } from 'vitest'
import { answer, testTool } from '../testing/testTools.ts'
import { call, finish, specialist } from './testing/openEngine.ts'
import { testEngine } from './testing/testEngine.ts'

const look = testTool('look')
const fails = testTool('fails', { run: () => answer('', { ok: false, error: 'No such folder.' }) })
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
  ['one that looked', [call('look'), finish('Two files.')], undefined],
  ['one whose specialist only talked', [asks, finish('Sorted.')], true],
])('tells of %s whether anything was done', async (_, script, onlyAnswered) => {
  const { engine } = await testEngine({
    scripts: { operator: script, clerk: [finish('Sorted.')] },
    agents: [specialist('clerk')],
    tools: [look, fails],
  })
  const { id } = engine.createTask({ intent: 'Sort it' })
  await engine.idle()
  const { task } = engine.getTaskDetail(id) ?? {}
  expect(task?.state).toBe('completed')
  expect(task?.result?.onlyAnswered).toBe(onlyAnswered)
})
