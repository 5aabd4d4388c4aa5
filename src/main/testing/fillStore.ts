import type { Connection } from '@velmora/connections/types'
import { createDefaultOperatorAgent, type Schedule, SqliteStore } from '@velmora/core'
import { publicServer } from '@velmora/mcp/testing'
import { fillKnowledge, fillRuns, fillSteps } from './fillHistory.ts'
import { fillTasks, storedAt, storedId } from './fillTasks.ts'

export const STORED = { tasks: 10_000, schedules: 50, specialists: 20, connections: 10 }
/** Older tasks have only their record: nobody opens them, and a benchmark would take long to write them. */
const TASKS_WITH_STEPS = 1_000

/** A database as long use leaves it. Its schedules are on and fall due on leap days. */
export async function fillStore(file: string, { connections = STORED.connections } = {}): Promise<void> {
  const store = await SqliteStore.open(file)
  const now = new Date().toISOString()
  fillTasks(store, STORED.tasks)
  store.transaction(() => {
    for (let index = STORED.tasks - TASKS_WITH_STEPS; index < STORED.tasks; index++)
      fillSteps(store, storedId('task', index), storedAt(index))
    for (let index = 0; index < STORED.schedules; index++) {
      store.upsertSchedule(schedule(index, now))
      // They have steps, which the schedule's card tells of.
      fillRuns(store, storedId('sched', index), now, STORED.tasks - TASKS_WITH_STEPS + index)
    }
    fillKnowledge(store, now)
  })
  for (let index = 0; index < STORED.specialists; index++)
    store.upsertAgent({
      ...createDefaultOperatorAgent(now),
      id: `specialist-${index}`,
      name: `Specialist ${index}`,
    })
  for (let index = 0; index < connections; index++) store.upsertConnection(connectedServer(index, now))
  store.close()
}

function schedule(index: number, now: string): Schedule {
  return {
    id: storedId('sched', index),
    name: `Schedule ${index}`,
    prompt: 'Sort the invoices in Downloads.',
    cron: '0 0 29 2 *',
    missed: 'skip',
    agentId: createDefaultOperatorAgent(now).id,
    autonomy: 'guided',
    budgetUsd: null,
    successCriteria: [],
    enabled: true,
    testTaskId: null,
    testPassedAt: now,
    checkedThrough: now,
    createdAt: now,
    updatedAt: now,
  }
}

/** A public tool server, as its connection is stored after its test. */
function connectedServer(index: number, now: string): Connection {
  return {
    id: storedId('conn', index),
    service: `Service ${index}`,
    key: `service-${index}`,
    config: {
      method: 'mcp',
      ...publicServer(),
      secretEnv: null,
      tools: [{ mcpName: 'echo', description: '', enabled: true, readOnly: true }],
    },
    status: 'connected',
    detail: '',
    capabilities: { tools: [`service_${index}_echo`], domains: [], apps: [], directories: [] },
    hasSecret: false,
    lastTest: null,
    createdAt: now,
    updatedAt: now,
  }
}
