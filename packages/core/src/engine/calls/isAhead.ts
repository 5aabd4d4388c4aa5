import type { ToolDescriptor } from '../../tools/contract.ts'
import type { Action } from '../../types/action.ts'
import type { ToolCall } from '../../types/toolCall.ts'
import type { EngineContext } from '../EngineContext.ts'
import { isCorrected } from './callEndings.ts'
import { judgeAhead } from './judgeCall.ts'

/**
 * Whether a call rests on what earlier ones of its answer were to bring, though the model hasn't read yet what became of
 * them. What only looks can follow anything. Each step with a file is checked by itself, so files can be written and
 * deleted several at once, until one isn't done: then only its likes go on.
 */
export function isAhead(engine: EngineContext, call: ToolCall): boolean {
  const toolOf = ({ tool }: ToolCall) => engine.registry.resolve(tool)?.tool
  const tool = toolOf(call)
  const earlier = engine.store.listTurnCalls(call.taskId, call.messageSeq).filter(({ seq }) => seq < call.seq)
  if (!tool || earlier.length === 0) return false
  if (call.tool === ASKS) return earlier.some(other => isStep(toolOf(other)))
  if (call.tool === ENDS) return earlier.some(other => isStep(toolOf(other)) || hasSpoken(other))
  if (looks(tool) || looksAsAsked(engine, call, tool)) return false
  if (earlier.some(hasSpoken)) return true
  if (tool.category !== 'files') return earlier.some(other => !looks(toolOf(other), other.action))
  const firstUndone = earlier.find(({ state }) => state !== 'succeeded')
  return firstUndone !== undefined && firstUndone.tool !== call.tool
}

/** These tell the user how things are. */
const [ENDS, ASKS] = ['task_complete', 'task_ask_user']

function isStep(tool: ToolDescriptor | undefined): boolean {
  return tool?.category !== 'task'
}

/** Whether the user has said something in answer to that call, which may change all that was to follow. */
function hasSpoken(call: ToolCall): boolean {
  return call.tool === ASKS ? call.state === 'succeeded' : isCorrected(call)
}

function looks(tool: ToolDescriptor | undefined, action?: Action | null): boolean {
  if (!tool || tool.readOnly) return tool !== undefined
  // Handing work on is an observation only to the policy: what the other agent does is judged by itself.
  return tool.category !== 'agents' && (action?.onlyLooks === true || action?.class === 'observe')
}

function looksAsAsked(engine: EngineContext, call: ToolCall, tool: ToolDescriptor): boolean {
  const judged = judgeAhead(engine, engine.mustTask(call.taskId), call)
  return !('error' in judged) && looks(tool, judged.action)
}
