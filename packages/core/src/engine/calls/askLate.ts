import { previewFor } from '../../approvals/preview.ts'
import { decidedAnew } from '../../policy/decisionReason.ts'
import type { PolicyDecision } from '../../policy/rules.ts'
import type { LateDeed } from '../../tools/contract.ts'
import { actionOf } from '../../tools/describeAction.ts'
import type { Approval } from '../../types/approval.ts'
import type { ToolCall } from '../../types/toolCall.ts'
import type { EngineContext } from '../EngineContext.ts'
import { suspend } from '../lifecycle.ts'
import { RESOLVED_CALL_STATES } from '../states.ts'
import { withdrawApproval } from './withdrawApproval.ts'

const UNDECIDED: PolicyDecision = { effect: 'ask', layer: 'default', alwaysAsk: true, reason: '' }

/**
 * Asks the user about something that an earlier call causes only now, before the task goes on with another one. Where the
 * task says its last words, that is its last call.
 */
export function askLate(
  engine: EngineContext,
  call: ToolCall,
  { tool, action: draft, details }: LateDeed,
): 'suspended' {
  // An answer counts for nothing but this, also where the same call comes next.
  const action = actionOf({ name: tool, background: true }, draft, `late ${engine.nowIso()}`)
  const decision = decidedAnew(UNDECIDED, 'ask', UNDECIDED.layer, { kind: 'came_late' })
  const isLast = RESOLVED_CALL_STATES.includes(call.state)
  withdrawApproval(engine, call)
  const approval = engine.approvals.request({
    taskId: call.taskId,
    toolCallId: call.id,
    action,
    preview: previewFor({ action, call: { input: {} }, decision }, engine.redactor, false, details),
    cause: decision.cause,
    details,
    late: { ownApprovalId: call.approvalId, ...(isLast && { isLast }) },
    lapses: engine.registry.resolve(tool)?.tool.lapses,
    ttlMs: engine.options.approvalTtlMs,
  })
  if (!isLast) engine.updateCall(call.id, { state: 'awaiting_approval', approvalId: approval.id })
  engine.event(call.taskId, 'approval.requested', {
    approvalId: approval.id,
    toolCallId: call.id,
    summary: action.summary,
    class: action.class,
    reason: decision.reason,
  })
  engine.emit({ type: 'approval.updated', approval })
  return wait(engine, approval)
}

/** Whether the user has yet to decide about that. Then the task waits again, which was paused meanwhile. */
export function awaitsLate(engine: EngineContext, { approvalId }: ToolCall): boolean {
  const approval = approvalId === null ? null : engine.store.getApproval(approvalId)
  if (!approval?.late || approval.state !== 'pending') return false
  wait(engine, approval)
  return true
}

function wait(engine: EngineContext, { taskId, action }: Approval): 'suspended' {
  suspend(engine, taskId, 'awaiting_approval', `Waiting for your approval: ${action.summary}`)
  return 'suspended'
}
