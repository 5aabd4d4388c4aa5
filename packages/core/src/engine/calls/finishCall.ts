import type { ToolCall, ToolCallState } from '../../types/toolCall.ts'
import type { EngineContext } from '../EngineContext.ts'
import { type CallEnding, endingText, errorOf, leftExecuting } from './callEndings.ts'
import { withdrawApproval } from './withdrawApproval.ts'

/** Records a call's end: its state, the text that the model reads, and what else is known of it. */
export function finishCall(
  engine: EngineContext,
  call: ToolCall,
  state: ToolCallState,
  resultText: string,
  extra: Partial<ToolCall> = {},
): ToolCall {
  withdrawApproval(engine, call)
  engine.foreseenPictures.delete(call.id)
  const finished = engine.updateCall(call.id, { state, resultText, endedAt: engine.nowIso(), ...extra })
  engine.event(call.taskId, 'tool.finished', {
    toolCallId: call.id,
    tool: call.tool,
    state,
    summary: finished.action?.summary ?? call.tool,
    error: finished.error,
    verification: finished.verification,
  })
  return finished
}

/** Ends a call with one of the engine's own results. */
export function settleCall(engine: EngineContext, call: ToolCall, ending: CallEnding): void {
  finishCall(engine, call, ending.state, endingText(call.id, ending), errorOf(ending))
}

/** Ends a call whose run is over without having recorded how it went. */
export function settleLeftExecuting(engine: EngineContext, call: ToolCall): void {
  settleCall(engine, call, leftExecuting(engine.registry.resolve(call.tool)?.tool.readOnly === true))
}
