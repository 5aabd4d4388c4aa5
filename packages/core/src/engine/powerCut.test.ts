import { copyFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { openNodeSqlite } from '../store/driver.ts'
import { SqliteStore } from '../store/SqliteStore.ts'
import { answer, testTool } from '../testing/testTools.ts'
import { call, finish } from './testing/openEngine.ts'
import { testEngine } from './testing/testEngine.ts'

it('does nothing that a power cut would make it do again, and lets reading steps not wait', async () => {
  const file = join(temporaryFolder(), 'velmora.db')
  const onDisk = join(temporaryFolder(), 'velmora.db')
  const driver = await openNodeSqlite(file)
  let syncs = 0
  const sync = () => {
    driver.sync?.()
    syncs++
    for (const end of ['', '-wal']) copyFileSync(file + end, onDisk + end)
  }
  const known: unknown[] = []
  const send = testTool('send', {
    class: 'communicate',
    run: async (_, { task, toolCallId }) => {
      const store = await SqliteStore.open(onDisk)
      known.push(store.getToolCall(toolCallId)?.state, store.listApprovals({ taskId: task.id })[0]?.state)
      store.close()
      return answer('Sent.')
    },
  })
  const { engine } = await testEngine({
    driver: { ...driver, sync },
    script: [call('look'), call('send'), call('look'), finish('Done.')],
    tools: [testTool('look'), send],
  })
  engine.createTask({ intent: 'Send it' })
  await engine.idle()
  engine.decideApproval(engine.listPendingApprovals()[0]?.id ?? '', 'approve', { kind: 'local' })
  await engine.idle()
  expect(known).toEqual(['executing', 'approved'])
  expect(syncs).toBe(1)
})
