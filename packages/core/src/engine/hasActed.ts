import { NOT_OBSERVING } from '../completion/evaluateCompletion.ts'
import { hasExited } from '../completion/triedChange.ts'
import { DELEGATE_TOOL } from '../tools/builtin/task/taskToolList.ts'
import type { ToolCall, ToolCallState } from '../types/toolCall.ts'
import type { EngineContext } from './EngineContext.ts'
import { subtreeCalls } from './family.ts'

/** Nobody knows of an uncertain one that it did nothing. */
const DONE: readonly ToolCallState[] = ['succeeded', 'uncertain']

/** Whether anything was looked at or changed for a task, or at least `tried`, be it by those to whom it was handed on. */
export function hasActed(engine: EngineContext, taskId: string, { tried = false } = {}): boolean {
  const isStep = (call: ToolCall) => {
    const { tool, state } = call
    const isDone = tried || DONE.includes(state) || hasExited(call)
    return isDone && tool !== DELEGATE_TOOL && !NOT_OBSERVING.includes(tool)
  }
  return subtreeCalls(engine, taskId).some(isStep)
}
