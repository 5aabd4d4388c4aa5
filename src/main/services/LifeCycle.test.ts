import { SqliteStore, type ToolProvider, ToolRegistry } from '@velmora/core'
import { unavailableProvider } from '@velmora/core/tools'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { idleEngine } from '../testing/idleEngine.ts'
import { LifeCycle } from './LifeCycle.ts'
import { PartRunner } from './PartRunner.ts'
import type { ServicePart } from './ServicePart.ts'

const log = {
  info: (text: string) => steps.push(text),
  warn: (text: string) => steps.push(text),
  error: vi.fn(),
}
let steps: string[]

beforeEach(() => {
  steps = []
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})
afterEach(() => vi.useRealTimers())

const service = (name: string, given: Partial<ServicePart> = {}): ServicePart => ({
  name,
  start: () => void steps.push(`${name} starts`),
  stop: () => void steps.push(`${name} stops`),
  ...given,
})

async function lifeCycle(parts: readonly ServicePart[], provider: Partial<ToolProvider> = {}) {
  const store = await SqliteStore.open(':memory:')
  const registry = new ToolRegistry([{ ...unavailableProvider('slow', 'Slow', ''), ...provider }])
  const engine = idleEngine(store, registry)
  return new LifeCycle({ log, store, registry, engine, parts, runner: new PartRunner(log) })
}

test('services start on the running engine and stop in the opposite order, also past one that fails', async () => {
  const broken = () => {
    throw new Error('stuck')
  }
  const life = await lifeCycle([
    service('memory', { start: broken }),
    service('connections', { stop: broken }),
    service('scheduler'),
  ])
  await Promise.all([life.start(), life.start()])
  await life.shutdown()
  expect(steps).toEqual([
    'engine started',
    'memory failed to start: stuck',
    'connections starts',
    'scheduler starts',
    'scheduler stops',
    'connections stop failed: stuck',
    'memory stops',
    'services stopped',
  ])
})

test('tasks are paused while everything that they use still runs', async () => {
  const store = await SqliteStore.open(':memory:')
  const registry = new ToolRegistry()
  const engine = idleEngine(store, registry)
  vi.spyOn(engine, 'shutdown').mockImplementation(async () => void steps.push('tasks paused'))
  const parts = [service('connections')]
  const life = new LifeCycle({ log, store, registry, engine, parts, runner: new PartRunner(log) })
  await life.shutdown([service('models')])
  expect(steps).toEqual(['tasks paused', 'models stops', 'connections stops', 'services stopped'])
})

test('a service that never stops holds up neither the others nor the quit', async () => {
  const never = () => new Promise<void>(() => {})
  const life = await lifeCycle([service('memory'), service('connections', { stop: never })])
  await life.start()
  const stopped = life.shutdown()
  await vi.advanceTimersByTimeAsync(15_000)
  await stopped
  expect(steps).toContain('connections stop failed: it took too long')
  expect(steps).toContain('memory stops')
})

test('the engine waits for slow tools, but not for ever; nor does a quit', async () => {
  const never = () => new Promise<void>(() => {})
  const life = await lifeCycle([], { start: never, stop: never })
  const started = life.start()
  await vi.advanceTimersByTimeAsync(29_900)
  expect(life.engineReady()).toBe(false)
  await vi.advanceTimersByTimeAsync(200)
  await started
  expect(life.engineReady()).toBe(true)
  const stopped = life.shutdown()
  await vi.advanceTimersByTimeAsync(8_000)
  await stopped
})

test('nothing starts once a quit has begun', async () => {
  const early = await lifeCycle([service('scheduler')], { start: () => new Promise(() => {}) })
  const starting = early.start()
  // The engine's turn comes while a service around the core is still stopping.
  await early.shutdown([
    service('models', { stop: () => vi.advanceTimersByTimeAsync(30_000).then(() => {}) }),
  ])
  await starting
  expect(early.engineReady()).toBe(false)

  const later = await lifeCycle([
    service('connections', { start: () => later.shutdown() }),
    service('scheduler'),
  ])
  await later.start()
  expect(steps).not.toContain('scheduler starts')
})
