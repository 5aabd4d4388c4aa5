import { isRecord } from '@velmora/ground/json'
import { roundUsd } from '../budget/pricing.ts'
import type { Task, TaskOrigin } from '../types/task.ts'
import type { ToolCall } from '../types/toolCall.ts'
import type { EngineContext } from './EngineContext.ts'
import { hasEnded } from './states.ts'

/** The task that delegated this one; null also when it no longer exists, which makes this one the top. */
export function parentOf(engine: EngineContext, task: Task): Task | null {
  return task.parentId === null ? null : engine.store.getTask(task.parentId)
}

/** The task and everyone who delegated to it, nearest first. */
export function chain(engine: EngineContext, task: Task): Task[] {
  const parent = parentOf(engine, task)
  return parent ? [task, ...chain(engine, parent)] : [task]
}

export function childrenOf(engine: EngineContext, taskId: string): Task[] {
  return engine.store.delegatedTasks(taskId)
}

/** What started the whole tree: a delegated task of a scheduled one is still a scheduled run. */
export function rootOrigin(engine: EngineContext, task: Task): TaskOrigin {
  const root = task.parentId === null ? null : engine.store.getTask(task.rootId)
  return (root ?? task).origin
}

/** The spending of a task, as the given record has it, and of everything that it delegated. */
export function subtreeCostUsd(engine: EngineContext, task: Task): number {
  const delegated = childrenOf(engine, task.id).map(child => subtreeCostUsd(engine, child))
  return roundUsd(delegated.reduce((sum, cost) => sum + cost, task.usage.costUsd))
}

/** The calls of a task, and then of everything that it delegated. */
export function subtreeCalls(engine: EngineContext, taskId: string): readonly ToolCall[] {
  const delegated = childrenOf(engine, taskId).flatMap(({ id }) => subtreeCalls(engine, id))
  return [...engine.store.listToolCalls(taskId), ...delegated]
}

/** The task that an open delegation of this one waits for. */
export function pendingChild(engine: EngineContext, task: Task): Task | null {
  const waiting = engine.store.findToolCallsByState(['awaiting_subtask'])
  const call = waiting.find(call => call.taskId === task.id)
  return call ? delegatedTask(engine, call) : null
}

/** Whether a delegated task that has not ended yet is what this one waits for. */
export function waitingOnChild(engine: EngineContext, task: Task): boolean {
  const child = pendingChild(engine, task)
  return child !== null && !hasEnded(child.state)
}

/** Whether the task is paused, or waits for one that it delegated and that is. */
export function standsStill(engine: EngineContext, task: Task): boolean {
  if (task.state !== 'waiting_for_resource') return task.state === 'paused'
  const child = pendingChild(engine, task)
  return child !== null && standsStill(engine, child)
}

/** The task that a delegation call created; null when it no longer exists. */
export function delegatedTask(engine: EngineContext, call: ToolCall): Task | null {
  const id = isRecord(call.resultData) ? call.resultData.childTaskId : undefined
  return typeof id === 'string' ? engine.store.getTask(id) : null
}

export function agentName(engine: EngineContext, task: Task): string {
  return engine.store.getAgent(task.agentId)?.name ?? task.agentId
}
