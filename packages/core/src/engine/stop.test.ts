import { expect, it, vi } from 'vitest'
import { testTool } from '../testing/testTools.ts'
import { call, specialist } from './testing/openEngine.ts'
import { testEngine } from './testing/testEngine.ts'

const untilStopped = testTool('work', {
  class: 'input',
  run: (_, { signal }) =>
    new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason), { once: true })),
})

async function twoAtWork() {
  const opened = await testEngine({
    agents: ['a', 'b'].map(id => specialist(id)),
    tools: [untilStopped],
    script: () => call('work'),
  })
  const ids = ['a', 'b', 'b'].map(agentId => opened.engine.createTask({ intent: 'Work', agentId }).id)
  const tasks = () => ids.map(id => opened.store.getTask(id))
  await expect.poll(() => tasks().map(task => task?.state)).toEqual(['running', 'running', 'queued'])
  return { ...opened, tasks, ids }
}

it('stops everything at once, and starts nothing again by itself', async () => {
  const { engine, tasks, ids } = await twoAtWork()
  engine.stopAll('you pressed the shortcut')
  const stopped = {
    state: 'paused',
    pauseReason: 'global_stop',
    stateReason: 'Stopped: you pressed the shortcut',
  }
  expect(tasks()).toEqual(ids.map(() => expect.objectContaining(stopped)))
  expect(() => engine.resumeTask(ids[0] ?? '')).toThrow('Automation is turned off.')
  engine.setAutomationEnabled(true, 'you turned it on')
  await engine.idle()
  expect(tasks().map(task => task?.state)).toEqual(['paused', 'paused', 'paused'])
  expect(engine.getTaskDetail(ids[0] ?? '')?.toolCalls[0]?.state).toBe('uncertain')
})

it('stops the work also when nothing can be written, and says so', async () => {
  const { engine, store } = await twoAtWork()
  const full = () => {
    throw new Error('database or disk is full')
  }
  const writes = (['setSetting', 'updateTask', 'appendEvent'] as const).map(name =>
    vi.spyOn(store, name).mockImplementation(full),
  )
  expect(() => engine.stopAll('stop')).toThrow('All work has stopped, but this could not be saved')
  await engine.idle()
  for (const write of writes) write.mockRestore()
  expect(engine.isAutomationEnabled()).toBe(false)
  expect(() => engine.createTask({ intent: 'Go on', agentId: 'a' })).not.toThrow()
  expect(store.listTasks({ states: ['queued'] })).toHaveLength(2)
  engine.setAutomationEnabled(true, 'go on')
  expect(store.listTasks().map(task => task.pauseReason)).toEqual(Array(4).fill('global_stop'))
})

it.each([
  ['pauseTask', 'cancelTask'],
  ['cancelTask', 'housekeeping'],
] as const)('leaves no step at work whose end could not be saved (%s, then %s)', async (stop, next) => {
  const { engine, store, ids } = await twoAtWork()
  const [id = '', ...others] = ids
  const write = vi.spyOn(store, 'updateToolCall').mockImplementation(() => {
    throw new Error('database or disk is full')
  })
  engine[stop](id)
  await expect.poll(() => write.mock.calls.length).toBeGreaterThan(0)
  write.mockRestore()
  for (const other of others) engine.cancelTask(other)
  await engine.idle()
  engine[next](id)
  expect(store.listToolCalls(id)[0]?.state).toBe('uncertain')
})
