import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { defaultRedactor } from '@velmora/ground'
import type { JsonRecord } from '@velmora/ground/json'
import type { ModelProvider } from '../../agent/contract.ts'
import { type Script, ScriptedProvider } from '../../agent/ScriptedProvider.ts'
import type { StoreDriver } from '../../store/driver.ts'
import { SqliteStore } from '../../store/SqliteStore.ts'
import { TestTools, type testTool } from '../../testing/testTools.ts'
import { TaskToolsProvider } from '../../tools/builtin/task/TaskToolsProvider.ts'
import type { ToolProvider } from '../../tools/contract.ts'
import { ToolRegistry } from '../../tools/ToolRegistry.ts'
import { type Agent, createDefaultOperatorAgent } from '../../types/agent.ts'
import type { TaskEngineDeps } from '../EngineContext.ts'
import { TaskEngine } from '../TaskEngine.ts'

export interface EngineOptions extends Partial<Omit<TaskEngineDeps, 'store' | 'registry' | 'modelFor'>> {
  /** Played by every agent, or one for each. */
  readonly script?: Script
  readonly scripts?: Readonly<Record<string, Script>>
  readonly model?: ModelProvider
  readonly tools?: readonly ReturnType<typeof testTool>[]
  /** Offered besides the task tools and `tools`. */
  readonly providers?: readonly ToolProvider[]
  readonly agents?: readonly Agent[]
  /** An existing file, to continue what another engine began. */
  readonly file?: string
  /** In place of a file. */
  readonly driver?: StoreDriver
}

/** Starts an engine on a real database file. */
export async function openEngine(options: EngineOptions) {
  const { script, scripts, model, tools, providers, agents, file, driver, ...deps } = options
  const database = file ?? join(mkdtempSync(join(tmpdir(), 'velmora-engine-')), 'velmora.db')
  const store = driver ? SqliteStore.fromDriver(driver) : await SqliteStore.open(database)
  const models = new Map<string, ModelProvider>()
  const modelFor = ({ id }: Agent): ModelProvider => {
    const known = model ?? models.get(id)
    if (known) return known
    const made = new ScriptedProvider(scripts?.[id] ?? script ?? [])
    models.set(id, made)
    return made
  }
  for (const agent of agents ?? []) store.upsertAgent(agent)
  const engine = new TaskEngine({
    environment: () => ({ os: 'Test', locale: 'en-GB', displays: [] }),
    ...deps,
    store,
    registry: new ToolRegistry([
      new TaskToolsProvider({ store, redactor: defaultRedactor }),
      new TestTools(tools ?? []),
      ...(providers ?? []),
    ]),
    modelFor,
  })
  await engine.start()
  return {
    engine,
    store,
    async close() {
      await engine.shutdown()
      store.close()
      if (!file) rmSync(dirname(database), { recursive: true, force: true })
    },
  }
}

export function specialist(id: string, given: Partial<Agent> = {}): Agent {
  const agent = createDefaultOperatorAgent('2026-01-01T00:00:00.000Z')
  return { ...agent, id, name: id, builtIn: false, ...given }
}

/** The model's last turn: it cites every result that it has seen for every criterion. */
export function finish(summary: string, ...criteria: readonly string[]) {
  return (view: { allCallIds(): string[] }) => ({
    toolCalls: [
      {
        name: 'task_complete',
        input: {
          outcome: 'done',
          summary,
          evidence: criteria.map(criterion => ({
            criterion,
            call_ids: view.allCallIds().slice(-10),
            explanation: 'See the results.',
          })),
        },
      },
    ],
  })
}

export function call(name: string, input: JsonRecord = {}) {
  return { toolCalls: [{ name, input }] }
}
