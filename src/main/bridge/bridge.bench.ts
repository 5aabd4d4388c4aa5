import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { ScriptedProvider, SqliteStore, ToolRegistry } from '@velmora/core'
import type { Channels, Sender } from '@velmora/platform'
import { median, type Report } from '../../../test/support/benchmark.ts'
import { operatorAgent } from '../settings/operator.ts'
import { fillTasks } from '../testing/fillTasks.ts'
import { idleEngine } from '../testing/idleEngine.ts'
import { registerIpc } from './registerIpc.ts'
import { taskMethods } from './tasks.ts'

const TASKS = 10_000
const PAGE: Sender = { page: 'main', frame: { address: 'app://velmora/index.html', top: true } }

/** The page's largest request, which it makes when it opens. */
export default async function bench(report: Report) {
  const folder = mkdtempSync(join(tmpdir(), 'bridge-bench-'))
  const store = await SqliteStore.open(join(folder, 'velmora.db'))
  try {
    fillTasks(store, TASKS)
    const ask = openBridge(store)
    const times: number[] = []
    for (let run = 0; run < 31; run++) {
      const start = performance.now()
      await ask('listTasks', { limit: 300 })
      times.push(performance.now() - start)
    }
    report({
      name: `ask the bridge for the newest 300 of ${TASKS} tasks`,
      value: `${median(times).toFixed(1)} ms`,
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
  const engine = idleEngine(store, registry)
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
        secrets: { retry: async () => {} },
        stopAll: reason => engine.stopAll(reason),
      }),
    ],
  )
  return (method, ...args) => handlers.get(`velmora:${method}`)?.(PAGE, ...args)
}
