import { homedir } from 'node:os'
import { join } from 'node:path'
import { expect, it } from 'vitest'
import { testTool } from '../../testing/testTools.ts'
import type { ToolDescriptor } from '../../tools/contract.ts'
import { call, finish } from '../testing/openEngine.ts'
import { testEngine } from '../testing/testEngine.ts'
import { sharedFolder } from './sharedFolder.ts'

it.each([
  ['the first file of a folder', ['diary', '1.txt'], [], false],
  ['the second one', ['diary', '2.txt'], ['diary', '1.txt'], true],
  ['a file beside another folder', ['diary', '2.txt'], ['letters', '1.txt'], false],
  ['a file in the home folder', ['2.txt'], ['1.txt'], false],
  ['a file in a hidden folder', ['.ssh', 'config'], ['.ssh', 'known_hosts'], false],
  ['a file in a folder that a Mac hides', ['Library', 'Mail', '2'], ['Library', 'Mail', '1'], false],
])('%s', (_, file, allowed, offers) => {
  const home = (path: readonly string[]) => join(homedir(), ...path)
  const directories = allowed.length > 0 ? [home(allowed)] : []
  const grants = { tools: [], apps: [], domains: [], directories, scope: 'open' } as const
  const targets = [{ kind: 'path', value: home(file) } as const]
  const folder = sharedFolder({ targets }, targets, grants)
  expect(folder?.value).toBe(offers ? home(file.slice(0, -1)) : undefined)
})

it('asks about a diary twice: with the second file, its folder can be allowed, and the agent’s words stand beside both', async () => {
  const { descriptor, run } = testTool('look')
  const classify: ToolDescriptor['classify'] = (input, context) => ({
    ...descriptor.classify(input, context),
    targets: [{ kind: 'path', value: String(input.path) }],
  })
  const look = { run, descriptor: { ...descriptor, classify } }
  const day = (number: number) => call('look', { path: join('/diary', `${number}.txt`) })
  const { engine } = await testEngine({
    script: [{ text: 'I read the first day.', ...day(1) }, day(2), day(3), finish('Read.')],
    tools: [look],
  })
  const { id } = engine.createTask({ intent: 'Read my diary' })
  const asked = []
  for (const folder of [false, true]) {
    await engine.idle()
    const [approval] = engine.listPendingApprovals()
    asked.push([approval?.said, approval?.folder?.value])
    engine.decideApproval(approval?.id ?? '', 'approve', { kind: 'local' }, { folder })
  }
  await engine.idle()
  expect(asked).toEqual([
    ['I read the first day.', undefined],
    [undefined, join('/diary')],
  ])
  expect(engine.getTaskDetail(id)?.task.state).toBe('completed')
})
