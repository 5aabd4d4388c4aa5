import type { Task } from '../types/task.ts'
import { messageOf } from '../util/messageOf.ts'
import { isAutomationEnabled } from './automation.ts'
import type { EngineContext, Run } from './context.ts'
import { failTask, pauseNow } from './lifecycle.ts'
import { runTask } from './runTask.ts'
import { isAtWork } from './states.ts'

/** Takes queued tasks into free run slots, oldest first. One busy agent doesn't hold up the others' tasks. */
export function schedule(engine: EngineContext): void {
  if (!engine.started || !isAutomationEnabled(engine)) return
  const { maxConcurrentTasks, maxConcurrentPerAgent } = engine.options
  if (engine.running.size >= maxConcurrentTasks) return
  for (const task of engine.store.listTasks({ states: ['queued'] }).toSorted(byAge)) {
    if (engine.running.size >= maxConcurrentTasks) return
    // A task that was resumed may still have its old run to end.
    if (engine.running.has(task.id)) continue
    const ofAgent = [...engine.running.values()].filter(run => run.agentId === task.agentId)
    if (ofAgent.length < maxConcurrentPerAgent) launch(engine, task)
  }
}

/** The store's order stays for tasks of the same millisecond. */
function byAge(a: Task, b: Task): number {
  return a.createdAt < b.createdAt ? -1 : a.createdAt > b.createdAt ? 1 : 0
}

/** The slot counts as taken until the run and its clean-up are over. */
function launch(engine: EngineContext, { id, agentId }: Task): void {
  const run: Run = { agentId, controller: new AbortController(), ended: Promise.resolve() }
  engine.running.set(id, run)
  run.ended = runTask(engine, id, run.controller.signal)
    .catch(error => failTask(engine, id, `Internal error: ${messageOf(error)}`))
    .finally(() => engine.running.delete(id))
    .then(
      () => void setImmediate(() => engine.schedule()),
      error => settleLater(engine, id, messageOf(error)),
    )
}

/**
 * Not even the failure of the run could be stored. Its task would seem to be at work for ever, and one that is still
 * queued would only fail again at once, so both are looked at again after a while.
 */
function settleLater(engine: EngineContext, id: string, problem: string): void {
  const settle = (): void => {
    if (!engine.started) return
    try {
      if (isAtWork(engine.mustTask(id).state) && !engine.running.has(id))
        pauseNow(engine, id, 'error', `The last step could not be saved (${problem}). Resume to continue.`)
    } catch {
      settleLater(engine, id, problem)
      return
    }
    engine.schedule()
  }
  setTimeout(settle, engine.options.housekeepingIntervalMs).unref()
}
