import type { Task } from '../../types/task.ts'
import type { EngineContext } from '../EngineContext.ts'
import { chain } from '../family.ts'

/**
 * Of a file, the version that a task's agent last saw or wrote. Who delegated to it may have told it what they saw, and
 * an agent that goes on with a conversation knows what was seen there.
 */
export function versionSeen(engine: EngineContext, task: Task, path: string): string | undefined {
  const { store } = engine
  const sources = [...chain(engine, task), ...store.listTasksBefore(task.rootId).reverse()]
  for (const { id } of sources) {
    const version = store.versionSeen(id, path)
    if (version !== undefined) return version
  }
  return undefined
}
