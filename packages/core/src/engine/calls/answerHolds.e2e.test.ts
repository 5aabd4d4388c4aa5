import { existsSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { TerminalProvider } from '../../tools/builtin/terminal/TerminalProvider.ts'
import { call } from '../testing/openEngine.ts'
import { testEngine } from '../testing/testEngine.ts'

it('asks again when a program became another one while the user read the question', async () => {
  const root = temporaryFolder()
  const put = (text: string) => writeFileSync(join(root, 'report.js'), text)
  const leaves = (name: string) => `require('fs').writeFileSync('${name}', '')\n`
  const { engine } = await testEngine({
    script: [call('terminal_run', { program: 'node', args: ['report.js'], cwd: root }), { text: 'Stop.' }],
    providers: [new TerminalProvider()],
  })
  put('1')
  engine.createTask({ intent: 'Report' })
  const approve = async () => {
    await engine.idle()
    const [asked] = engine.listPendingApprovals()
    engine.decideApproval(asked?.id ?? '', 'approve', { kind: 'local' })
    await engine.idle()
    return engine.listPendingApprovals()[0]?.details?.map(({ label, value }) => `${label}: ${value}`)
  }
  await engine.idle()
  put(leaves('one'))
  expect(await approve()).toEqual([`Changed: ${join(root, 'report.js')}`])
  // Nobody can tell all that this one runs, and it is still asked about only once.
  put(`${leaves('two')}require('child_process')\n`)
  expect(await approve()).toEqual([`Changed: ${join(root, 'report.js')}`])
  expect(existsSync(join(root, 'one'))).toBe(false)
  expect(await approve()).toBeUndefined()
  expect(existsSync(join(root, 'two'))).toBe(true)
})
