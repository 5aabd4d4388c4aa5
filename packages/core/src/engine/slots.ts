import { messageOf } from '@velmora/ground'
import { hasHadItsTurn } from '../budget/ownModelBudget.ts'
import type { Task } from '../types/task.ts'
import { isAutomationEnabled } from './automation.ts'
import type { EngineContext, Run } from './EngineContext.ts'
import { failTask } from './lifecycle.ts'
import { runTask } from './runTask.ts'

/** Takes queued tasks into free run slots, oldest first. One busy agent doesn't hold up the others' tasks. */
export function schedule(engine: EngineContext): void {
  if (!engine.started || !isAutomationEnabled(engine)) return
  const { maxConcurrentTasks, maxConcurrentPerAgent } = engine.options
  const taken = () => [...engine.running.values()].filter(run => !run.hasLeftSlot)
  if (taken().length >= maxConcurrentTasks) return
  for (const task of inTurn(engine.store.listTasks({ states: ['queued'] }))) {
    if (taken().length >= maxConcurrentTasks) return
    // A task that was resumed may still have its old run to end.
    if (engine.running.has(task.id)) continue
    const ofAgent = taken().filter(run => run.agentId === task.agentId)
    if (ofAgent.length < maxConcurrentPerAgent) launch(engine, task)
  }
}

/** One that has taken long already comes after those that haven't. */
function inTurn(tasks: readonly Task[]): readonly Task[] {
  const isLate = (task: Task) => hasHadItsTurn(task, task.usage.activeMs)
  return tasks.toSorted((a, b) => Number(isLate(a)) - Number(isLate(b)) || byAge(a, b))
}

/** The store's order stays for tasks of the same millisecond. */
function byAge(a: Task, b: Task): number {
  return a.createdAt < b.createdAt ? -1 : a.createdAt > b.createdAt ? 1 : 0
}

/** The slot counts as taken until the run and its clean-up are over. */
function launch(engine: EngineContext, { id, agentId }: Task): void {
  const run: Run = { agentId, controller: new AbortController(), ended: Promise.resolve() }
  engine.running.set(id, run)
  const refill = () => engine.schedule()
  run.ended = runTask(engine, id, run.controller.signal)
    .catch(error => failTask(engine, id, { kind: 'fault', during: 'start', detail: messageOf(error) }))
    .finally(() => engine.running.delete(id))
    .then(
      () => void setImmediate(refill),
      // Not even the failure can be stored: housekeeping settles a task that seems to be at work, and one that is
      // still queued would only fail again at once.
      () => void setTimeout(refill, engine.options.housekeepingIntervalMs).unref(),
    )
}
