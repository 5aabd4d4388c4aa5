import { NOT_OBSERVING } from '../completion/evaluateCompletion.ts'
import { hasExited } from '../completion/triedChange.ts'
import { undoneSteps } from '../completion/undoneSteps.ts'
import { DELEGATE_TOOL } from '../tools/builtin/task/taskToolList.ts'
import type { Task } from '../types/task.ts'
import type { UndoneStep } from '../types/taskCause.ts'
import type { ToolCall, ToolCallState } from '../types/toolCall.ts'
import type { EngineContext } from './EngineContext.ts'
import { childrenOf } from './family.ts'

/** Nobody knows of an uncertain one that it did nothing. */
const DONE: readonly ToolCallState[] = ['succeeded', 'uncertain']

/** Whether anything was looked at or changed for a task, or at least `tried`, be it by those to whom it was handed on. */
export function hasActed(engine: EngineContext, taskId: string, { tried = false } = {}): boolean {
  const isStep = (call: ToolCall) => {
    const { tool, state } = call
    const isDone = tried || DONE.includes(state) || hasExited(call)
    return isDone && tool !== DELEGATE_TOOL && !NOT_OBSERVING.includes(tool)
  }
  return familyCalls(engine, taskId).some(isStep)
}

/** What was to be changed for a task, and wasn't. One that may only look has nothing to miss. */
export function undoneFor(engine: EngineContext, { id, autonomy }: Task): readonly UndoneStep[] {
  if (autonomy === 'suggest') return []
  const calls = familyCalls(engine, id).toSorted((a, b) => compare(a.endedAt ?? '', b.endedAt ?? ''))
  return undoneSteps(calls, name => engine.registry.resolve(name)?.tool)
}

function familyCalls(engine: EngineContext, taskId: string): readonly ToolCall[] {
  const delegated = childrenOf(engine, taskId).flatMap(({ id }) => familyCalls(engine, id))
  return [...engine.store.listToolCalls(taskId), ...delegated]
}

function compare(a: string, b: string): number {
  return a < b ? -1 : a > b ? 1 : 0
}
