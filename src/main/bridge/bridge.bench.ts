import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ScriptedProvider, SqliteStore, TaskEngine, ToolRegistry } from '@velmora/core'
import type { Channels, Sender } from '@velmora/platform'
import { sampleTask } from '../../../packages/core/src/testing/records.ts'
import { operatorAgent } from '../operator.ts'
import { registerIpc } from './registerIpc.ts'
import { taskMethods } from './tasks.ts'

const TASKS = 10_000
const PAGE: Sender = { page: 'main', frame: { address: 'app://velmora/index.html', top: true } }

/** The page's largest request, which it makes when it opens. */
export default async function bench(
  report: (line: { name: string; value: string; against: string }) => void,
) {
  const folder = mkdtempSync(join(tmpdir(), 'bridge-bench-'))
  const store = await SqliteStore.open(join(folder, 'velmora.db'))
  try {
    fill(store)
    const ask = openBridge(store)
    const times: number[] = []
    for (let run = 0; run < 31; run++) {
      const start = performance.now()
      await ask('listTasks', { limit: 300 })
      times.push(performance.now() - start)
    }
    const median = times.toSorted((a, b) => a - b)[15] ?? 0
    report({
      name: `ask the bridge for the newest 300 of ${TASKS} tasks`,
      value: `${median.toFixed(1)} ms`,
      against: `at most 30 ms (first time: ${times[0]?.toFixed(1)} ms)`,
    })
  } finally {
    store.close()
    rmSync(folder, { recursive: true, force: true })
  }
}

function openBridge(store: SqliteStore): (method: string, ...args: unknown[]) => unknown {
  const registry = new ToolRegistry()
  const modelFor = () => new ScriptedProvider([])
  const environment = () => ({ os: '', locale: '', displays: [] })
  const engine = new TaskEngine({ store, registry, modelFor, environment })
  const settings = { operator: () => operatorAgent(store), stopShortcut: () => '' }
  const handlers = new Map<string, Parameters<Channels['answer']>[1]>()
  const answer: Channels['answer'] = (name, handler) => {
    handlers.set(name, handler)
    return () => handlers.delete(name)
  }
  registerIpc(
    { channels: { answer }, mainPage: () => 'main', isUiUrl: () => true, log: { warn: console.warn } },
    [
      taskMethods({
        engine,
        store,
        registry,
        modelFor,
        settings,
        openQuestions: () => [],
        stopAll: reason => engine.stopAll(reason),
      }),
    ],
  )
  return (method, ...args) => handlers.get(`velmora:${method}`)?.(PAGE, ...args)
}

/** Finished tasks carry the prompt and the tools that they began with. */
function fill(store: SqliteStore): void {
  const systemPrompt = 'You work for the user on their own computer — carefully. '.repeat(100)
  const toolNames = Array.from({ length: 40 }, (_, index) => `files_tool_${index}`)
  const description = 'Reads a file of the granted folders and gives its text, with line numbers. '.repeat(5)
  const toolSpecs = toolNames.map(name => ({ name, description, inputSchema: { type: 'object' } }))
  const intent = 'Sort the invoices in Downloads into folders by customer, and say which are unpaid. '.repeat(
    4,
  )
  const start = Date.parse('2026-01-01T00:00:00.000Z')
  store.transaction(() => {
    for (let index = 0; index < TASKS; index++) {
      const createdAt = new Date(start + index * 60_000).toISOString()
      const given = { state: 'completed', intent, systemPrompt, toolNames, toolSpecs, createdAt } as const
      store.insertTask(sampleTask(`task_${index}`, given))
    }
  })
}
