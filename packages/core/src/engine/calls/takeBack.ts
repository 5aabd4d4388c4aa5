import type { Approval } from '../../types/approval.ts'
import type { EngineContext } from '../EngineContext.ts'
import { requeue } from '../lifecycle.ts'
import { RESOLVED_CALL_STATES } from '../states.ts'
import { failed, type WhyLapsed } from './callEndings.ts'
import { settleCall } from './finishCall.ts'
import { withdrawApproval } from './withdrawApproval.ts'

/** Takes back a question about what can't happen any more. Its task does it anew if that is still needed, and asks again. */
export function takeBack(engine: EngineContext, approval: Approval, why: WhyLapsed): void {
  // A database that was damaged may have lost them.
  const task = engine.store.getTask(approval.taskId)
  const call = engine.store.getToolCall(approval.toolCallId)
  const isRest = !approval.late && call?.isPartlyDone === true
  const { error, told } = why(approval.action.summary, isRest)
  if (call && !RESOLVED_CALL_STATES.includes(call.state)) settleCall(engine, call, { ...failed(told), error })
  else {
    withdrawApproval(engine, { approvalId: approval.id })
    // What came after the task's last call has no other place.
    if (task) engine.updateTask(task.id, { pendingNotes: [...task.pendingNotes, told] })
  }
  if (task?.state === 'awaiting_approval') requeue(engine, task)
}
