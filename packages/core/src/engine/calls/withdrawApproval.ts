import type { ToolCall } from '../../types/toolCall.ts'
import type { EngineContext } from '../EngineContext.ts'

/** Takes back a call's open request, because the call goes on or ends without an answer: nobody can decide it now. */
export function withdrawApproval(engine: EngineContext, { approvalId }: Pick<ToolCall, 'approvalId'>): void {
  if (approvalId === null || engine.store.getApproval(approvalId)?.state !== 'pending') return
  const approval = engine.store.updateApproval(approvalId, { state: 'superseded' })
  engine.emit({ type: 'approval.updated', approval })
}
