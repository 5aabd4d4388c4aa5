import { textIn, textsIn } from '@velmora/ground'
import { isRecord } from '@velmora/ground/json'
import { ApprovalError } from '../approvals/ApprovalService.ts'
import { hasCardNumber } from '../leaving/numbersIn.ts'
import { callHeader } from '../tools/resultText.ts'
import type { Approval, Decider } from '../types/approval.ts'
import { asksForSecret } from '../types/asksForSecret.ts'
import type { Task } from '../types/task.ts'
import { ANSWER_HELD_BACK, type ToolCall, USER_ANSWERED } from '../types/toolCall.ts'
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

/**
 * Who found the words of an answer. What the user typed to a question for a secret is taken for one, unless they have
 * decided that it is something else.
 */
export type AnswerFrom = 'user' | 'user_decided' | 'application'

/**
 * Records the user's answer as the result of the open question. The agent gets it as it was given, also when it looks
 * like a secret, unless a secret was asked for; everybody else reads it through a redactor.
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
  const heldBack = from !== 'application' && !isOffered(call, text) && whyHeldBack(call, text, from)
  engine.atomic(() => {
    engine.updateCall(call.id, {
      state: 'succeeded',
      resultText: `${callHeader(call.id, 'ok')}\n\n${heldBack ? ANSWER_HELD_BACK + heldBack : USER_ANSWERED + text}`,
      endedAt: engine.nowIso(),
      ...(from === 'user_decided' && !heldBack && { passedOn: true }),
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

function whyHeldBack({ input }: ToolCall, answer: string, from: AnswerFrom): string | undefined {
  const entered = 'See whether you can go on now: they may have entered it where it belongs.'
  if (hasCardNumber(answer)) return `it holds the number of a bank card. ${entered}`
  const isSecret = from === 'user' && isRecord(input) && asksForSecret(textIn(input, 'question'))
  return isSecret ? `the question asks for a secret. ${entered}` : undefined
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
