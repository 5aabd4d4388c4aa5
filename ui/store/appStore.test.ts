import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import type { Route } from '../../src/shared/route.ts'
import { sampleAi, sampleServer } from '../testing/models.ts'
import {
  manyTasks,
  minutesAgo,
  sampleApproval,
  sampleId,
  sampleQuestion,
  sampleTask,
} from '../testing/samples.ts'
import { sampleWorld } from '../testing/sampleWorld.ts'
import { type Answers, ScriptedBridge } from '../testing/scriptedBridge.ts'
import { AppStore } from './appStore.ts'

function start(answers: Answers = {}) {
  const main = new ScriptedBridge({ ...sampleWorld(), ...answers })
  const onReady = vi.fn()
  const store = new AppStore({ findBridge: () => main.bridge, onReady })
  return { main, store, onReady, loaded: store.init() }
}

const settle = () => vi.advanceTimersByTimeAsync(150)

beforeEach(() => {
  vi.useFakeTimers()
})
afterEach(() => {
  vi.useRealTimers()
})

describe('start-up', () => {
  test('loads everything once', async () => {
    const { main, store, onReady, loaded } = start()
    await Promise.all([loaded, store.init()])
    expect(new Set(main.calls.map(call => call.method)).size).toBe(main.calls.length)
    expect(store.getSnapshot()).toMatchObject({
      ready: true,
      engineReady: true,
      account: { state: 'signed_in' },
    })
    expect(onReady).toHaveBeenCalledOnce()
  })

  test('needs the settings, but not the account', async () => {
    const refuse = () => {
      throw new Error('The settings could not be read.')
    }
    const failed = start({ getSettings: refuse })
    await failed.loaded
    expect(failed.store.getSnapshot()).toMatchObject({
      ready: false,
      loadError: 'The settings could not be read.',
    })
    const signedOut = start({ getAccountStatus: refuse })
    await signedOut.loaded
    expect(signedOut.store.getSnapshot()).toMatchObject({ ready: true, account: null })
  })

  test('says when there is no main process to talk to', async () => {
    const store = new AppStore({ findBridge: () => undefined, onReady: () => {} })
    await store.init()
    expect(store.getSnapshot().loadError).toBe('The connection to Velmora is missing. Restart the app.')
  })

  test('keeps what events said while it ran', async () => {
    const asked = sampleApproval({ id: sampleId('apr', 2), requestedAt: minutesAgo(0) })
    let approvals = [sampleApproval()]
    const { main, store, loaded } = start({
      getAppState: () => ({
        automationEnabled: true,
        foregroundOwnerId: null,
        engineReady: false,
        pendingNavigation: null,
      }),
      listPendingApprovals: () => approvals,
    })
    main.send({ type: 'app.engine', ready: true })
    approvals = [...approvals, asked]
    main.send({ type: 'approval.updated', approval: asked })
    main.send({ type: 'ai.status', status: sampleAi({ server: sampleServer({ state: 'starting' }) }) })
    await loaded
    await settle()
    expect(store.getSnapshot()).toMatchObject({
      engineReady: true,
      approvals: [{ id: sampleApproval().id }, { id: asked.id }],
      ai: { server: { state: 'starting' } },
    })
    expect(main.callsOf('getAppState')).toHaveLength(1)
  })
})

test('The newest 300 top-level tasks are kept; every event reaches the screens', async () => {
  const { main, store, loaded } = start({ listTasks: () => manyTasks(300) })
  await loaded
  const heard: string[] = []
  store.onAppEvent(() => {
    throw new Error('This screen is broken.')
  })
  store.onAppEvent(event => heard.push(event.type))

  const [oldest] = store.getSnapshot().tasks.slice(-1)
  const newest = sampleTask({ createdAt: minutesAgo(0) })
  main.send({ type: 'task.updated', task: newest })
  main.send({ type: 'task.updated', task: sampleTask({ parentId: newest.id, createdAt: minutesAgo(0) }) })
  const { tasks } = store.getSnapshot()
  expect(tasks).toHaveLength(300)
  expect(tasks[0]).toBe(newest)
  expect(tasks).not.toContain(oldest)
  expect(heard).toEqual(['task.updated', 'task.updated'])
})

test('A task that has not ended stays, however old it is', async () => {
  const paused = sampleTask({ state: 'paused', createdAt: minutesAgo(100_000) })
  const { main, store, loaded } = start({ listTasks: () => [...manyTasks(300), paused] })
  await loaded
  expect(store.getSnapshot().tasks.at(-1)).toBe(paused)
  main.send({ type: 'task.updated', task: { ...paused, state: 'cancelled' } })
  expect(store.getSnapshot().tasks).toHaveLength(300)
})

test('What the user did last stays in reach, however often a schedule ran since', async () => {
  const origin = { kind: 'schedule', scheduleId: 'hourly' } as const
  const runs = manyTasks(300).map(task => ({ ...task, origin, state: 'completed' as const }))
  const wish = sampleTask({ createdAt: minutesAgo(100_000) })
  const { main, store, loaded } = start({ listTasks: () => [...runs, wish] })
  await loaded
  main.send({ type: 'task.updated', task: sampleTask({ origin, createdAt: minutesAgo(0) }) })
  expect(store.getSnapshot().tasks).toHaveLength(301)
  expect(store.getSnapshot().tasks.at(-1)).toBe(wish)
})

test('An answer that comes after newer events does not undo them', async () => {
  const { main, store, loaded } = start()
  await loaded
  const queued = sampleTask({ state: 'queued', updatedAt: minutesAgo(2) })
  main.send({ type: 'task.updated', task: { ...queued, state: 'paused', updatedAt: minutesAgo(1) } })
  store.upsertTask(queued)
  expect(store.getSnapshot().tasks.find(({ id }) => id === queued.id)?.state).toBe('paused')
})

test('A task ends on the page although the clock was set back while it ran', async () => {
  const { main, store, loaded } = start()
  await loaded
  const planning = sampleTask({ state: 'planning', updatedAt: minutesAgo(1) })
  main.send({ type: 'task.updated', task: planning })
  main.send({ type: 'task.updated', task: { ...planning, state: 'completed', updatedAt: minutesAgo(600) } })
  expect(store.getSnapshot().tasks.find(({ id }) => id === planning.id)?.state).toBe('completed')
})

test('The question of a delegated task goes when that task is cancelled', async () => {
  const child = sampleTask({ parentId: sampleId('task', 1), state: 'awaiting_clarification' })
  let questions = [sampleQuestion({ taskId: child.id })]
  const { main, store, loaded } = start({ listOpenQuestions: () => questions })
  await loaded
  questions = []
  main.send({ type: 'task.updated', task: { ...child, state: 'cancelled' } })
  await settle()
  expect(store.getSnapshot().questions).toEqual([])
})

test('Questions are read again once for a burst of tasks that start or stop asking', async () => {
  const { main, store, loaded } = start({ listOpenQuestions: () => [] })
  await loaded
  const reads = () => main.callsOf('listOpenQuestions').length - 1
  const task = sampleTask({ state: 'running' })
  main.send({ type: 'task.updated', task })
  await settle()
  expect(reads()).toBe(0)

  main.answer({ listOpenQuestions: () => [sampleQuestion()] })
  main.send({ type: 'task.updated', task: { ...task, state: 'awaiting_clarification' } })
  await vi.advanceTimersByTimeAsync(100)
  main.send({ type: 'task.updated', task: sampleTask({ state: 'paused' }) })
  await vi.advanceTimersByTimeAsync(50)
  expect(reads()).toBe(1)
  expect(store.getSnapshot().questions).toHaveLength(1)

  main.send({ type: 'task.updated', task: { ...task, state: 'awaiting_clarification', title: 'New title' } })
  await settle()
  expect(reads()).toBe(1)
  main.send({ type: 'task.updated', task: { ...task, state: 'running' } })
  await settle()
  expect(reads()).toBe(2)
})

test('An approval leaves once it is decided, and turning automation off shows in the settings too', async () => {
  const { main, store, loaded } = start()
  main.send({ type: 'automation.changed', enabled: false, reason: 'Stopped' })
  expect(store.getSnapshot()).toMatchObject({ automationEnabled: false, settings: null })
  await loaded
  main.send({ type: 'approval.updated', approval: sampleApproval({ state: 'expired' }) })
  main.send({ type: 'automation.changed', enabled: false, reason: 'Stopped' })
  expect(store.getSnapshot()).toMatchObject({
    approvals: [],
    automationEnabled: false,
    settings: { automationEnabled: false },
  })
})

test('The latest navigation waits for a navigator, and an old one can leave without harm', () => {
  const store = new AppStore({ findBridge: () => undefined, onReady: () => {} })
  const [first, second]: Route[][] = [[], []]
  store.go({ view: 'models' })
  store.go({ view: 'api' })
  const leave = store.setNavigator(route => first?.push(route))
  store.setNavigator(route => second?.push(route))
  leave()
  store.go({ view: 'done' })
  expect([first, second]).toEqual([[{ view: 'api' }], [{ view: 'done' }]])
})
