import { undoneSteps } from '../completion/undoneSteps.ts'
import type { Task } from '../types/task.ts'
import type { UndoneStep } from '../types/taskCause.ts'
import type { EngineContext } from './EngineContext.ts'
import { subtreeCalls } from './family.ts'

/** What was to be changed for a task, and wasn't. One that may only look has nothing to miss. */
export function undoneFor(engine: EngineContext, { id, autonomy }: Task): readonly UndoneStep[] {
  if (autonomy === 'suggest') return []
  const calls = subtreeCalls(engine, id).toSorted((a, b) => (a.endedAt ?? '').localeCompare(b.endedAt ?? ''))
  return undoneSteps(calls, name => engine.registry.resolve(name)?.tool)
}
