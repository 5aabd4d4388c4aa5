import { copyFileSync } from 'node:fs'
import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it } from 'vitest'
import { openNodeSqlite } from '../store/driver.ts'
import { SqliteStore } from '../store/SqliteStore.ts'
import { answer, testTool } from '../testing/testTools.ts'
import type { ToolContext } from '../tools/contract.ts'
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

it.each([
  [
    'goes on by itself after a press that was only tried',
    false,
    { state: 'paused', passingReason: 'restart' },
  ],
  ['waits for the user once something went out', true, { state: 'paused', pauseReason: 'recovery_needed' }],
])('%s', async (_, hasEffect, found) => {
  const folder = temporaryFolder()
  const run = (_: unknown, { takesEffect }: ToolContext) => {
    if (hasEffect) takesEffect?.()
    return new Promise<never>(() => {})
  }
  const tools = [testTool('press', { class: 'input', triesFirst: true, run })]
  const first = await testEngine({ file: join(folder, '1'), script: [call('press')], tools })
  const { id } = first.engine.createTask({ intent: 'Press' })
  const isPressing = () => first.store.findToolCallsByState(['executing'])[0]?.isOnlyTried
  await expect.poll(isPressing).toBe(!hasEffect)
  for (const end of ['', '-wal']) copyFileSync(join(folder, `1${end}`), join(folder, `2${end}`))
  const { store } = await testEngine({ file: join(folder, '2'), script: [call('press')], tools })
  expect(store.getTask(id)).toMatchObject(found)
})

it.each([
  ['goes on by itself after a quit in the middle of a press that was only tried', false, 'restart'],
  ['waits for the user after a quit once something went out', true, null],
])('%s', async (_, hasEffect, passingReason) => {
  let press: ToolContext | undefined
  const run = (_: unknown, ctx: ToolContext) => {
    press = ctx
    if (hasEffect) ctx.takesEffect?.()
    return new Promise<never>(() => {})
  }
  const tools = [testTool('press', { class: 'input', triesFirst: true, run })]
  const { engine, store } = await testEngine({ script: [call('press')], tools })
  const { id } = engine.createTask({ intent: 'Press' })
  await expect.poll(() => press).toBeDefined()
  await engine.shutdown()
  expect(store.getTask(id)).toMatchObject({ state: 'paused', passingReason })
  // What the page still wants to send for it would be done twice.
  if (!hasEffect) expect(press?.takesEffect).toThrow('nothing more goes out')
})

it('lets a task go on by itself only once after Velmora ended in the middle of it', async () => {
  const folder = temporaryFolder()
  const script = [call('look'), call('look'), call('look')]
  const tools = [testTool('look', { run: () => new Promise<never>(() => {}) })]
  const die = (from: string, to: string) => {
    for (const end of ['', '-wal']) copyFileSync(join(folder, from + end), join(folder, to + end))
    return testEngine({ file: join(folder, to), script, tools })
  }
  const isLooking = (store: SqliteStore) =>
    expect.poll(() => store.findToolCallsByState(['executing'])).toHaveLength(1)

  const first = await testEngine({ file: join(folder, '1'), script, tools })
  const { id } = first.engine.createTask({ intent: 'Look' })
  await isLooking(first.store)
  const second = await die('1', '2')
  expect(second.store.getTask(id)).toMatchObject({ state: 'paused', passingReason: 'restart' })
  second.engine.goOn(id)
  await isLooking(second.store)
  const third = await die('2', '3')
  expect(third.store.getTask(id)).toMatchObject({
    state: 'paused',
    passingReason: null,
    stateReason: expect.stringContaining('ended without warning twice'),
  })
})
