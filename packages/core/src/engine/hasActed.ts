import { NOT_OBSERVING } from '../completion/evaluateCompletion.ts'
import { DELEGATE_TOOL } from '../tools/builtin/task/taskToolList.ts'
import type { ToolCallState } from '../types/toolCall.ts'
import type { EngineContext } from './EngineContext.ts'
import { childrenOf } from './family.ts'

/** Nobody knows of an uncertain one that it did nothing. */
const DONE: readonly ToolCallState[] = ['succeeded', 'uncertain']

/** Whether anything was looked at or changed for a task, be it by those to whom it was handed on. */
export function hasActed(engine: EngineContext, taskId: string): boolean {
  const calls = engine.store.listToolCalls(taskId)
  const isStep = (tool: string) => tool !== DELEGATE_TOOL && !NOT_OBSERVING.includes(tool)
  if (calls.some(({ tool, state }) => DONE.includes(state) && isStep(tool))) return true
  return childrenOf(engine, taskId).some(({ id }) => hasActed(engine, id))
}
