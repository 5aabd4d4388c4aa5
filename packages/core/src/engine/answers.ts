import { textIn, textsIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { ApprovalError } from '../approvals/ApprovalService.ts'
import { hasCardNumber } from '../leaving/numbersIn.ts'
import { callHeader } from '../tools/resultText.ts'
import type { Approval, Decider } from '../types/approval.ts'
import { asksForSecret, NEVER_NEEDED, NO_CARD_NUMBERS } from '../types/asksForSecret.ts'
import type { Task } from '../types/task.ts'
import { type ToolCall, USER_ANSWERED } from '../types/toolCall.ts'
import { letGo } from './calls/carriedBy.ts'
import type { EngineContext } from './EngineContext.ts'
import { extendAgentGrants, extendTaskGrants } from './extendGrants.ts'
import { chain } from './family.ts'
import { goOnWhereAllowed } from './goOnWhereAllowed.ts'
import { expireApprovals } from './housekeeping.ts'
import { requeue } from './lifecycle.ts'

export interface DecisionOptions {
  readonly note?: string
  /** Also lets the agent use the approved targets in later tasks. */
  readonly remember?: boolean
  /** Allows the whole folder that the approval offers, in this conversation. */
  readonly folder?: boolean
  /** Also approves the later steps that the question lists, as long as what they change stays as it is. */
  readonly alike?: boolean
}

/** Who found the words of an answer. To what may be a question for a secret, the user decides that they are none. */
export type AnswerFrom = 'user' | 'user_decided' | 'application'

/**
 * Records the user's answer as the result of the open question. The agent gets it as it was given, also when it looks
 * like a secret; everybody else reads it through a redactor. Throws where the user has yet to decide that it is none.
 */
export function answerClarification(
  engine: EngineContext,
  taskId: string,
  answer: string,
  from: AnswerFrom,
): Task {
  const task = engine.mustTask(taskId)
  if (task.state !== 'awaiting_clarification' && task.state !== 'paused') {
    throw new Error('This task is not waiting for an answer.')
  }
  const asked = engine.store.findToolCallsByState(['awaiting_answer'], task.rootId)
  const call = asked.find(call => call.taskId === taskId)
  if (!call) throw new Error('There is no open question on this task.')
  const text = answer.trim()
  if (!text) throw new Error('The answer is empty.')
  if (from !== 'application' && !isOffered(call, text)) mustBeNoSecret(call, text, from)
  engine.atomic(() => {
    engine.updateCall(call.id, {
      state: 'succeeded',
      resultText: `${callHeader(call.id, 'ok')}\n\n${USER_ANSWERED}${text}`,
      endedAt: engine.nowIso(),
      ...(from === 'user_decided' && { passedOn: true }),
    })
    engine.event(taskId, 'clarification.answered', { toolCallId: call.id })
    if (task.state === 'awaiting_clarification') requeue(engine, task)
  })
  return engine.mustTask(taskId)
}

/** Such an answer tells the agent nothing new. */
function isOffered({ input }: ToolCall, answer: string): boolean {
  return isRecord(input) && textsIn(input, 'options').some(option => option.trim() === answer)
}

function mustBeNoSecret({ input }: ToolCall, answer: string, from: AnswerFrom): void {
  if (hasCardNumber(answer)) throw new Error(NO_CARD_NUMBERS)
  if (from === 'user' && isRecord(input) && asksForSecret(textIn(input, 'question')))
    throw new Error(`${NEVER_NEEDED} If it's something else, answer in Velmora's own window.`)
}

/** Records the user's decision. A rejection wakes the task too: the model learns of it from the call's result. */
export function decideApproval(
  engine: EngineContext,
  approvalId: string,
  decision: 'approve' | 'reject',
  decider: Decider,
  options: DecisionOptions,
): Approval {
  try {
    const approval = engine.atomic(() => applyDecision(engine, approvalId, decision, decider, options))
    letGo(engine, engine.mustTask(approval.taskId).rootId, approval)
    return approval
  } catch (error) {
    if (error instanceof ApprovalError && error.code === 'expired') expireApprovals(engine)
    throw error
  }
}

function applyDecision(
  engine: EngineContext,
  approvalId: string,
  decision: 'approve' | 'reject',
  decider: Decider,
  { note, remember, folder, alike }: DecisionOptions,
): Approval {
  const decided = engine.approvals.decide(approvalId, decision, decider, note)
  const isForAlike = alike && decision === 'approve' && decider.kind === 'local'
  const approval = isForAlike ? engine.store.updateApproval(approvalId, { isForAlike }) : decided
  const task = engine.mustTask(approval.taskId)
  const offered = folder ? approval.folder : undefined
  const isFirstUse = approval.grantTargets.length > 0
  const hasAllowed = decision === 'approve' && (isFirstUse || offered !== undefined)
  if (hasAllowed) {
    const targets = isFirstUse && offered ? [offered] : approval.grantTargets
    for (const member of chain(engine, task)) {
      extendTaskGrants(engine, member, targets, offered?.forNewTexts && offered.value)
      if (remember && decider.kind === 'local' && engine.agentFor(member).grants.scope === 'open') {
        extendAgentGrants(engine, member.agentId, approval.grantTargets)
      }
    }
  }
  engine.event(task.id, 'approval.decided', {
    approvalId,
    decision,
    decidedBy: decider,
    summary: approval.action.summary,
    note: approval.note,
  })
  engine.emit({ type: 'approval.updated', approval })
  if (approval.late) {
    engine.updateCall(approval.toolCallId, { approvalId: approval.late.ownApprovalId })
    engine.registry.resolve(approval.action.tool)?.provider.settleLate?.(task.id, decision === 'approve')
  }
  if (task.state === 'awaiting_approval') requeue(engine, task)
  if (hasAllowed) goOnWhereAllowed(engine)
  return approval
}
