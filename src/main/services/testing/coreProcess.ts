import { appendFileSync } from 'node:fs'
import { setTimeout as delay } from 'node:timers/promises'
import type { Task, ToolCall, ToolDescriptor, ToolProvider } from '@velmora/core'
import { isRecord } from '@velmora/ground'
import { createLogger } from '../../start/log.ts'
import { resolveAppPaths } from '../../start/paths.ts'
import { type CorePlatform, createServices } from '../createServices.ts'
import type { Services } from '../Services.ts'

/**
 * The application's core in a process of its own, without a desktop. It resumes the tasks that it finds, as a user
 * would, and runs scripted ones until it is killed.
 */
const [, , userData = '', marksFile = ''] = process.argv
const AGENTS = ['first', 'second', 'third']
const STEPS = 120

/** Printed once the core runs. */
export interface StartReport {
  /** As the last process left them. */
  readonly found: Records
  /** As this one's start settled them. */
  readonly settled: Records
}
export interface Records {
  readonly tasks: readonly Pick<Task, 'id' | 'state' | 'pauseReason'>[]
  readonly calls: readonly (Pick<ToolCall, 'id' | 'taskId' | 'state'> & { readonly mark: unknown })[]
}

/** A tool whose effect outside the program can be counted. */
const marker: ToolProvider = {
  id: 'marker',
  title: 'Marker',
  start: async () => {},
  stop: async () => {},
  status: () => ({ id: 'marker', title: 'Marker', state: 'ready', detail: '', toolCount: 1 }),
  list: () => [LEAVE_MARK],
  async execute(_, { mark }) {
    await delay(Math.random() * 4)
    appendFileSync(marksFile, `${mark}\n`)
    await delay(Math.random() * 4)
    return { ok: true, content: [], sideEffect: 'applied', untrusted: false }
  },
}
const LEAVE_MARK: ToolDescriptor = {
  name: 'leave_mark',
  title: 'Leave a mark',
  description: 'Leaves a mark.',
  inputSchema: { type: 'object' },
  provider: 'marker',
  category: 'task',
  background: true,
  readOnly: false,
  idempotent: false,
  timeoutMs: 5_000,
  classify: () => ({
    class: 'input',
    summary: 'Leave a mark',
    targets: [],
    consequential: false,
    reversible: false,
    needsForeground: false,
  }),
}

const platform: CorePlatform = {
  host: { installed: false, resources: '', locale: () => ({}), userFolders: () => [] },
  vault: {
    available: async () => false,
    seal: () => Promise.reject(new Error('There is no protected storage.')),
    open: () => Promise.reject(new Error('There is no protected storage.')),
  },
  screens: async () => [],
}
const paths = resolveAppPaths(userData)
const services = await createServices(platform, paths, createLogger(paths.logs))
services.registry.addProvider(marker)
const found = records(services)
await services.start()
const report: StartReport = { found, settled: records(services) }
process.stdout.write(`${JSON.stringify(report)}\n`)

services.engine.subscribe(event => {
  if (event.type === 'toolcall.updated' && event.toolCall.state === 'succeeded')
    process.stdout.write(`${event.toolCall.id}\n`)
})
for (const task of services.engine.listTasks({ states: ['paused'] })) services.engine.resumeTask(task.id)
for (const agentId of AGENTS) giveWork(services, agentId)

function giveWork({ engine, store }: Services, agentId: string): void {
  const operator = store.getAgent('operator')
  if (!operator) throw new Error('There is no operator.')
  if (!store.getAgent(agentId)) store.upsertAgent({ ...operator, id: agentId, name: agentId, builtIn: false })
  if (store.listTasks({ agentId }).some(task => task.endedAt === null)) return
  const script = Array.from({ length: STEPS }, () => ({
    tool: 'leave_mark',
    input: { mark: Math.random().toString(36).slice(2) },
  }))
  engine.createTask({
    intent: `[test-script:${Buffer.from(JSON.stringify(script)).toString('base64url')}]`,
    agentId,
    budget: { maxSteps: 10 * STEPS },
    start: true,
  })
}

function records({ store }: Services): Records {
  const tasks = store.listTasks()
  return {
    tasks: tasks.map(({ id, state, pauseReason }) => ({ id, state, pauseReason })),
    calls: tasks
      .flatMap(task => store.listToolCalls(task.id))
      .map(({ id, taskId, state, input }) => ({
        id,
        taskId,
        state,
        mark: isRecord(input) ? input.mark : undefined,
      })),
  }
}
