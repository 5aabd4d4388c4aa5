import { join } from 'node:path'
import { temporaryFolder } from '@velmora/ground/testing'
import { expect, it, vi } from 'vitest'
import { ScriptedProvider } from '../agent/ScriptedProvider.ts'
import type { TranscriptView } from '../agent/transcript.ts'
import { FOREGROUND_RESOURCE } from '../locks/foregroundResource.ts'
import { answer, TestTools, testTool } from '../testing/testTools.ts'
import { call, finish, openEngine, specialist } from './testing/openEngine.ts'
import { testEngine } from './testing/testEngine.ts'

/** A tool that answers when the test lets it. */
function gate() {
  const waiting: (() => void)[] = []
  const run = () =>
    new Promise<ReturnType<typeof answer>>(resolve => waiting.push(() => resolve(answer('ok'))))
  return { run, open: () => waiting.shift()?.() }
}

const finishAfter = (tool: string) => (view: TranscriptView) =>
  view.messages.length === 1 ? call(tool) : finish('Done.')(view)

it('takes the oldest tasks first, one for each agent, and frees a slot when its run is over', async () => {
  const { run, open } = gate()
  const { engine } = await testEngine({
    agents: ['a', 'b', 'c'].map(id => specialist(id)),
    tools: [testTool('slow', { run })],
    script: finishAfter('slow'),
    options: { maxConcurrentTasks: 2 },
  })
  const ids = ['a', 'a', 'b', 'c'].map(agentId => engine.createTask({ intent: agentId, agentId }).id)
  const states = () => ids.map(id => engine.getTaskDetail(id)?.task.state)
  await expect.poll(states).toEqual(['running', 'queued', 'running', 'queued'])
  open()
  await expect.poll(states).toEqual(['completed', 'running', 'running', 'queued'])
})

it('lets a task wait for the mouse and keyboard until the other one has ended', async () => {
  const { run, open } = gate()
  const { engine } = await testEngine({
    agents: ['a', 'b'].map(id => specialist(id)),
    tools: [testTool('click', { class: 'input', background: false, run })],
    script: finishAfter('click'),
  })
  const owners: (string | null)[] = []
  engine.subscribe(event => {
    if (event.type === 'foreground.changed') owners.push(event.ownerTaskId)
  })
  const first = engine.createTask({ intent: 'First', agentId: 'a' }).id
  const second = engine.createTask({ intent: 'Second', agentId: 'b' }).id
  await expect.poll(() => engine.foregroundOwner()?.id).toBe(first)
  const stateReason = 'Waiting for the mouse and keyboard: in use by "First".'
  await expect
    .poll(() => engine.getTaskDetail(second)?.task)
    .toMatchObject({ state: 'waiting_for_resource', stateReason })
  open()
  await expect.poll(() => engine.foregroundOwner()?.id).toBe(second)
  open()
  await engine.idle()
  expect(owners).toEqual([first, null, second, null])
})

it('lets tasks take turns in the browser, step by step', async () => {
  const { run, open } = gate()
  const press = testTool('press', { class: 'input', run, resources: () => ['browser'] })
  const { engine } = await testEngine({
    agents: ['a', 'b'].map(id => specialist(id)),
    tools: [press, testTool('think', { run: () => new Promise(() => {}) })],
    scripts: { a: [call('press'), call('think')], b: [call('press'), finish('Done.')] },
  })
  const [first = '', second = ''] = ['a', 'b'].map(
    agentId => engine.createTask({ intent: agentId, agentId }).id,
  )
  const stateOf = (id: string) => engine.getTaskDetail(id)?.task.state
  await expect.poll(() => engine.getTaskDetail(second)?.toolCalls.length).toBe(1)
  expect(engine.locks.owner('browser')).toBe(first)
  open()
  await expect.poll(() => engine.locks.owner('browser')).toBe(second)
  open()
  await expect.poll(() => stateOf(second)).toBe('completed')
  expect(stateOf(first)).toBe('running')
  expect(engine.locks.owner('browser')).toBeNull()
  // Nobody is told of so short a wait.
  const states = engine.getTaskDetail(second)?.events.filter(({ kind }) => kind === 'task.state')
  expect(JSON.stringify(states)).not.toContain('waiting_for_resource')
})

it('takes an idle mouse and keyboard back, but never during a call', async () => {
  const { run, open } = gate()
  const { engine } = await testEngine({
    tools: [testTool('click', { class: 'input', background: false, run }), testTool('slow', { run })],
    script: [call('click'), call('slow')],
    // Every moment without use is too long.
    options: { foregroundIdleReleaseMs: -1 },
  })
  const { id } = engine.createTask({ intent: 'Click, then read' })
  const states = () => engine.getTaskDetail(id)?.toolCalls.map(call => call.state)
  await expect.poll(states).toEqual(['executing'])
  engine.housekeeping()
  expect(engine.locks.owner(FOREGROUND_RESOURCE)).toBe(id)
  open()
  await expect.poll(states).toEqual(['succeeded', 'executing'])
  engine.housekeeping()
  expect(engine.locks.owner(FOREGROUND_RESOURCE)).toBeNull()
  expect(engine.getTaskDetail(id)).toMatchObject({
    task: { state: 'running' },
    events: expect.arrayContaining([
      expect.objectContaining({ kind: 'lock', data: expect.objectContaining({ reason: 'idle' }) }),
    ]),
  })
})

it('keeps a tool ready while the user decides about its call', async () => {
  const stayReady = vi.fn()
  const tools = new TestTools([testTool('write', { class: 'write_local' })])
  const { engine } = await testEngine({
    providers: [Object.assign(tools, { id: 'waiting', stayReady })],
    script: [call('write')],
  })
  engine.housekeeping()
  expect(stayReady).not.toHaveBeenCalled()
  engine.createTask({ intent: 'Write' })
  await engine.idle()
  engine.housekeeping()
  expect(stayReady).toHaveBeenCalledOnce()
})

it('takes back a question once its page has given up what it is about', async () => {
  let isInVain = true
  const tools = new TestTools([testTool('press', { class: 'communicate' })])
  const { engine, store } = await testEngine({
    providers: [Object.assign(tools, { id: 'page', takeBack: () => isInVain })],
    script: [call('press'), call('press')],
  })
  const { id } = engine.createTask({ intent: 'Press' })
  await engine.idle()
  engine.housekeeping()
  isInVain = false
  await engine.idle()
  engine.housekeeping()
  expect(engine.getTaskDetail(id)).toMatchObject({
    task: { state: 'awaiting_approval' },
    toolCalls: [{ state: 'failed', error: expect.stringContaining('gave this up') }, {}],
    approvals: [{ state: 'superseded' }, { state: 'pending' }],
  })
  expect(JSON.stringify(store.listMessages(id))).toContain('so it never happened')
})

it('leaves no task waiting for an expired approval when the disk was full for a moment', async () => {
  const { engine, store } = await testEngine({
    tools: [testTool('write', { class: 'write_local' })],
    script: () => call('write'),
    options: { approvalTtlMs: 0 },
  })
  const { id } = engine.createTask({ intent: 'Write' })
  await engine.idle()
  const full = () => {
    throw new Error('database or disk is full')
  }
  vi.spyOn(store, 'updateTask').mockImplementationOnce(full)
  engine.housekeeping()
  expect(store.getTask(id)?.state).toBe('awaiting_approval')
  engine.housekeeping()
  expect(store.getTask(id)).toMatchObject({ state: 'paused', pauseReason: 'approval_expired' })
})

it('pauses a task whose work could not be stored as soon as that can be', async () => {
  const { run, open } = gate()
  const { engine, store } = await testEngine({
    tools: [testTool('slow', { run })],
    script: finishAfter('slow'),
  })
  const { id } = engine.createTask({ intent: 'Work' })
  const task = () => store.getTask(id)
  await expect.poll(() => engine.getTaskDetail(id)?.toolCalls[0]?.state).toBe('executing')
  const full = () => {
    throw new Error('database or disk is full')
  }
  const writes = (['updateTask', 'updateToolCall', 'appendEvent'] as const).map(name =>
    vi.spyOn(store, name).mockImplementation(full),
  )
  open()
  await engine.idle()
  engine.housekeeping()
  expect(task()?.state).toBe('running')
  for (const write of writes) write.mockRestore()
  engine.housekeeping()
  expect(task()).toMatchObject({ state: 'paused', pauseReason: 'error' })
  engine.resumeTask(id)
  await engine.idle()
  expect(task()?.state).toBe('completed')
})

it('wakes a task that waited when the disk was full for a moment', async () => {
  const { engine, store } = await testEngine({
    tools: [testTool('click', { class: 'input', background: false })],
    script: finishAfter('click'),
  })
  engine.setDesktopAvailability(false, 'the screen is locked')
  const { id } = engine.createTask({ intent: 'Click' })
  await engine.idle()
  vi.spyOn(store, 'updateTask').mockImplementationOnce(() => {
    throw new Error('database or disk is full')
  })
  expect(() => engine.setDesktopAvailability(true, '')).toThrow('full')
  expect(store.getTask(id)?.state).toBe('waiting_for_resource')
  engine.housekeeping()
  await engine.idle()
  expect(store.getTask(id)?.state).toBe('completed')
})

it('does not take a task again and again while nothing about it can be stored', async () => {
  const { engine, store } = await testEngine({ script: [] })
  const write = vi.spyOn(store, 'updateTask').mockImplementation(() => {
    throw new Error('database or disk is full')
  })
  engine.createTask({ intent: 'Work' })
  await new Promise(resolve => setTimeout(resolve, 50))
  expect(write.mock.calls.length).toBeLessThan(10)
  write.mockRestore()
})

it('offers a task from the last session what is attached right after the start', async () => {
  const file = join(temporaryFolder(), 'velmora.db')
  const last = await openEngine({ file, options: { maxConcurrentTasks: 0 } })
  const { id } = last.engine.createTask({ intent: 'Mail it' })
  await last.close()

  const mail = new TestTools([testTool('mail')])
  const tools = vi.spyOn(mail, 'list').mockReturnValue([])
  const { engine, store } = await testEngine({
    file,
    providers: [Object.assign(mail, { id: 'late' })],
    script: [],
  })
  for (let turn = 0; turn < 50; turn++) await Promise.resolve()
  tools.mockRestore()
  await engine.idle()
  expect(store.getTask(id)?.toolNames).toContain('mail')
})

it('lets a task go on for hours and many steps with a model on this computer, after those that wait for its agent', async () => {
  const hours = 3_600_000
  const worked = (activeMs: number) => {
    const { usage } = store.getTask(long.id) ?? long
    store.updateTask(long.id, { usage: { ...usage, activeMs, modelCalls: 400 } })
  }
  const script = new ScriptedProvider([
    () => {
      worked(hours)
      short = engine.createTask({ intent: 'Short' })
      return call('look')
    },
    finish('Short.'),
    () => {
      worked(9 * hours)
      return call('look')
    },
    finish('Long.'),
  ])
  const model = Object.assign(script, { id: 'local' })
  const { engine, store } = await testEngine({ model, tools: [testTool('look')] })
  const long = engine.createTask({ intent: 'Long' })
  let short = long
  await engine.idle()
  expect(engine.getTaskDetail(short.id)?.task.result?.summary).toBe('Short.')
  expect(engine.getTaskDetail(long.id)?.task.stateReason).toContain('540 of 480 minutes of active work')
  engine.resumeTask(long.id)
  await engine.idle()
  expect(engine.getTaskDetail(long.id)?.task.result?.summary).toBe('Long.')
})
