import { expect, it, onTestFinished, vi } from 'vitest'
import { ScriptedProvider } from '../agent/ScriptedProvider.ts'
import { GLOBAL_DAILY_BUDGET_SETTING } from '../budget/checkBudget.ts'
import { answer, testTool } from '../testing/testTools.ts'
import type { PassingReason, TaskOrigin } from '../types/task.ts'
import { PassingPauses } from './PassingPauses.ts'
import { call, finish } from './testing/openEngine.ts'
import { testEngine } from './testing/testEngine.ts'
import { whyPaused } from './whyPaused.ts'

/** A task that is paused because the network is away, after the given tool was called. */
async function offline({ uncertain = false, isDue = false } = {}) {
  const service: { state: 'away' | 'busy' | 'ready' } = { state: 'away' }
  const disk = { hasRoom: true }
  const provider = new ScriptedProvider(view => {
    if (view.allCallIds().length === 0) return call('write')
    if (service.state !== 'ready') throw Object.assign(new Error('fetch failed'), { code: 'ENOTFOUND' })
    return finish('Done.')(view)
  })
  const model = Object.assign(provider, { isReachable: async () => service.state !== 'away' })
  const write = testTool('write', {
    run: () => ({ ...answer('Written.'), ...(uncertain && { ok: false, sideEffect: 'unknown' }) }),
  })
  const { engine, store } = await testEngine({ model, tools: [write], options: { modelRetryLimit: 0 } })
  const hasRoom = async () => disk.hasRoom
  const now = () => new Date()
  const pauses = new PassingPauses({ engine, store, modelFor: () => model, isDue: () => isDue, now, hasRoom })
  pauses.start()
  onTestFinished(() => pauses.stop())
  const origin = { kind: 'schedule', scheduleId: 'daily' } as const
  const { id } = engine.createTask({ intent: 'Write', origin })
  await engine.idle()
  const task = () => store.getTask(id)
  expect(task()).toMatchObject({ state: 'paused', pauseReason: 'error' })
  return { engine, store, pauses, service, disk, id, task }
}

it('takes a task up by itself once its model can be reached again', async () => {
  const { engine, pauses, service, task } = await offline()
  const paused = task()
  expect(paused && whyPaused(paused)).toBe(
    'The model provider is unreachable right now. The task will go on by itself.',
  )
  await pauses.wake()
  expect(task()?.state).toBe('paused')
  service.state = 'ready'
  await pauses.wake()
  await engine.idle()
  expect(task()?.state).toBe('completed')
})

it('goes on with a scheduled run once the limit of the day is raised, or a new day has begun', async () => {
  const clock = { time: new Date(2026, 5, 1, 22), now: () => clock.time }
  const model = new ScriptedProvider(view =>
    view.allCallIds().length % 2 === 0 ? { ...call('write'), costUsd: 3 } : finish('Done.')(view),
  )
  const { engine, store } = await testEngine({ clock, model, tools: [testTool('write')] })
  store.setSetting(GLOBAL_DAILY_BUDGET_SETTING, 2)
  const pauses = new PassingPauses({
    engine,
    store,
    modelFor: () => model,
    isDue: () => false,
    now: clock.now,
    hasRoom: async () => true,
  })
  pauses.start()
  onTestFinished(() => pauses.stop())
  const run = async (origin: TaskOrigin) => {
    const { id } = engine.createTask({ intent: 'Write', origin, budget: { maxCostUsd: 20 } })
    await engine.idle()
    return () => store.getTask(id)
  }
  const later = async () => {
    await pauses.wake()
    await engine.idle()
  }
  const first = await run({ kind: 'schedule', scheduleId: 'daily' })
  const paused = first()
  expect(paused && whyPaused(paused)).toBe(
    'Daily model budget reached: $3.00 of $2.00. It begins anew tomorrow, and you can raise it in Settings → Autonomy & budgets. The task will go on by itself.',
  )
  await later()
  expect(first()?.state).toBe('paused')
  store.setSetting(GLOBAL_DAILY_BUDGET_SETTING, 7)
  await later()
  expect(first()?.state).toBe('completed')

  store.setSetting(GLOBAL_DAILY_BUDGET_SETTING, 5)
  const second = await run({ kind: 'schedule', scheduleId: 'daily' })
  // What the user asked for themselves waits for them.
  const own = await run({ kind: 'local' })
  clock.time = new Date(2026, 5, 2, 0, 1)
  await later()
  expect([second()?.state, own()?.state]).toEqual(['completed', 'paused'])
})

it('takes up a task that could not be saved once the disk has room', async () => {
  const { engine, store, pauses, service, disk, id, task } = await offline()
  service.state = 'ready'
  store.updateTask(id, { passingReason: 'disk_full' })
  disk.hasRoom = false
  await pauses.wake()
  expect(task()?.state).toBe('paused')
  disk.hasRoom = true
  await pauses.wake()
  await engine.idle()
  expect(task()?.state).toBe('completed')
})

it.each<[string, Parameters<typeof offline>[0], (opened: Awaited<ReturnType<typeof offline>>) => void]>([
  ['the user paused it', {}, ({ engine, id }) => engine.pauseTask(id)],
  [
    'everything was stopped meanwhile',
    {},
    ({ engine }) => {
      engine.stopAll('Enough')
      engine.setAutomationEnabled(true, 'Again')
    },
  ],
  [
    'its agent was turned off',
    {},
    ({ store }) => {
      const operator = store.getAgent('operator')
      if (operator) store.upsertAgent({ ...operator, enabled: false })
    },
  ],
  ['its last step may have happened', { uncertain: true }, () => {}],
  ["its schedule's next run is due", { isDue: true }, () => {}],
])('leaves a task to the user when %s', async (_, options, meanwhile) => {
  const opened = await offline(options)
  meanwhile(opened)
  opened.service.state = 'ready'
  await opened.pauses.wake()
  await opened.engine.idle()
  expect(opened.task()?.state).toBe('paused')
})

it.each([
  ['look', 'restart', 'was running.'],
  ['write', null, 'may have taken effect already: check that, then resume.'],
] as const)('closed while "%s" runs, it leaves the task paused for %o', async (name, passingReason, told) => {
  let hasBegun = () => {}
  const begun = new Promise<void>(resolve => {
    hasBegun = resolve
  })
  const run = () => {
    hasBegun()
    return new Promise<never>(() => {})
  }
  const tools = [testTool('look', { run }), testTool('write', { run, readOnly: false })]
  const { engine, store } = await testEngine({ script: [call(name)], tools })
  const { id } = engine.createTask({ intent: 'Work' })
  await begun
  await engine.shutdown()
  expect(store.getTask(id)).toMatchObject({
    pauseReason: 'app_restarted',
    passingReason,
    stateReason: expect.stringContaining(told),
  })
})

it('says why a model that a task waited for could not start', async () => {
  let why = { reason: 'Tiny is starting.', passes: 'model_loading' as PassingReason }
  const model = Object.assign(new ScriptedProvider([]), { ready: () => ({ ok: false, ...why }) as const })
  const { engine, store } = await testEngine({ model })
  const never = { isDue: () => false, now: () => new Date(), hasRoom: async () => false }
  const pauses = new PassingPauses({ engine, store, modelFor: () => model, ...never })
  pauses.start()
  onTestFinished(() => pauses.stop())
  const { id } = engine.createTask({ intent: 'Write' })
  for (const passes of ['model_loading', 'model_off'] as const) {
    why = { reason: `${passes}: close some programs.`, passes }
    await pauses.wake()
    await engine.idle()
  }
  expect(store.getTask(id)).toMatchObject({
    state: 'paused',
    stateReason: why.reason,
    passingReason: 'model_off',
  })
})

it('tries ever more rarely what fails each time', async () => {
  vi.useFakeTimers({ toFake: ['performance'] })
  onTestFinished(() => void vi.useRealTimers())
  const { engine, pauses, service, task } = await offline()
  service.state = 'busy'
  const tries = vi.spyOn(engine, 'goOn')
  for (let seconds = 0; seconds < 3_600; seconds += 5) {
    vi.advanceTimersByTime(5_000)
    await pauses.look()
    await engine.idle()
  }
  expect(tries.mock.calls.length).toBeGreaterThan(12)
  expect(tries.mock.calls.length).toBeLessThan(20)
  expect(task()?.state).toBe('paused')
})
