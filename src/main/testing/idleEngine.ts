import { type SqliteStore, TaskEngine, ToolRegistry } from '@velmora/core'

/** An engine that keeps tasks, for tests in which none runs. */
export function idleEngine(store: SqliteStore, registry = new ToolRegistry()): TaskEngine {
  return new TaskEngine({
    store,
    registry,
    modelFor: () => {
      throw new Error('No task runs here.')
    },
    environment: () => ({ os: '', locale: '', displays: [] }),
  })
}
