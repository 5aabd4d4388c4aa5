import { isRecord } from '@velmora/ground/json'
import { evaluateCompletion } from '../../completion/evaluateCompletion.ts'
import { decidedAnew } from '../../policy/decisionReason.ts'
import { taskControlOf } from '../../tools/builtin/task/taskControl.ts'
import type { ToolResult } from '../../tools/contract.ts'
import { callHeader } from '../../tools/resultText.ts'
import type { AlikeStep, ApprovalDetail } from '../../types/approval.ts'
import type { ToolCall } from '../../types/toolCall.ts'
import { collectDelegation, startDelegation } from '../delegation.ts'
import type { EngineContext } from '../EngineContext.ts'
import { completeTask, pauseNow, suspend } from '../lifecycle.ts'
import { RESOLVED_CALL_STATES } from '../states.ts'
import { hasUnread } from '../userMessages.ts'
import { answeredAhead } from './alikeSteps.ts'
import { ask, askFirst, noteApproved } from './askFirst.ts'
import { askLate, awaitsLate } from './askLate.ts'
import { READ_FIRST, SEE_FIRST } from './callEndings.ts'
import { markStarted } from './executeCall.ts'
import { settleCall, settleLeftExecuting } from './finishCall.ts'
import type { Foreseen } from './foreseeCall.ts'
import { isAhead } from './isAhead.ts'
import { type JudgedCall, judgeCall } from './judgeCall.ts'
import { recordResult } from './recordResult.ts'
import { takeResources } from './takeResources.ts'
import { withoutSecrets } from './withoutSecrets.ts'

/**
 * What became of a call: `done` lets the run go on to the next one. With the others the run ends, because the task
 * waits or paused, the run was aborted, or the task has ended.
 */
type CallOutcome = 'done' | 'suspended' | 'aborted' | 'finished'

/** A call that now has to wait for its tool: to look ahead before the user is asked, to do it, or for another task's step. */
interface RunnableCall {
  readonly kind: 'foresee' | 'execute' | 'wait'
  readonly call: JudgedCall
}

/**
 * The first half of the road of a tool call: from the model's proposal to a call whose tool is needed now, which is
 * given back, or to an outcome without running it. A task that had to wait on this road is simply run again and
 * comes back here: what was resolved is passed over, and everything else is judged anew.
 */
export function resolveCall(
  engine: EngineContext,
  taskId: string,
  callId: string,
): RunnableCall | CallOutcome {
  const call = engine.mustCall(callId)
  if (RESOLVED_CALL_STATES.includes(call.state)) {
    giveText(engine, call)
    return 'done'
  }
  switch (call.state) {
    case 'executing':
      settleLeftExecuting(engine, call)
      return 'done'
    case 'awaiting_subtask':
      return collectDelegation(engine, call)
    case 'awaiting_answer':
      return awaitAnswer(engine, taskId, questionOf(call))
  }
  if (awaitsLate(engine, call)) return 'suspended'
  if (call.approvalId === null && isAhead(engine, call)) {
    settleCall(engine, call, SEE_FIRST)
    return 'done'
  }
  const judged = judgeCall(engine, engine.mustTask(taskId), call)
  if (!judged) return 'done'
  const looks = ['observe', 'navigate'].includes(judged.action.class)
  // What the user has been asked is theirs to decide.
  if (!looks && call.approvalId === null && readFirst(engine, call)) return 'done'
  const asked = askFirst(engine, judged)
  if (asked === 'foresee') return { kind: 'foresee', call: judged }
  if (asked !== 'approved') return asked
  const taken = takeResources(engine, judged)
  if (taken === 'soon') return { kind: 'wait', call: judged }
  if (taken === 'suspended') return taken
  markStarted(engine, judged)
  return { kind: 'execute', call: judged }
}

/** Goes on after the tool has looked ahead. What can't work ends here, without a question. */
export function askForeseen(
  engine: EngineContext,
  judged: JudgedCall,
  seen: Foreseen,
  alike: readonly AlikeStep[],
): 'done' | 'suspended' {
  const { foresight, places } = seen
  if (readFirst(engine, judged.call)) return 'done'
  if (foresight.possible && foresight.late) return askLate(engine, judged.call, foresight.late)
  if (foresight.possible) {
    const answer = answeredAhead(engine, judged, seen)
    if (answer === 'approved') {
      noteApproved(engine, judged, foresight, places)
      return 'done'
    }
    const details = [...(answer === 'changed' ? [IS_OTHER] : []), ...(foresight.details ?? [])]
    return ask(engine, judged, { ...foresight, details }, { places, alike })
  }
  // Where its page is gone, the step can't be told any more but in the words that the user agreed to.
  const asked = judged.call.approvalId && engine.store.getApproval(judged.call.approvalId)
  if (asked) engine.updateCall(judged.call.id, { action: asked.action })
  recordResult(
    engine,
    judged,
    withoutSecrets(engine.redactor, foresight.result, engine.options.resultMaxChars),
  )
  return 'done'
}

const IS_OTHER: ApprovalDetail = {
  label: 'Note',
  value: 'It has changed since you were asked about it with the others.',
}

/** The second half: records what the tool gave, and does what it asks of the engine. */
export function concludeCall(
  engine: EngineContext,
  judged: JudgedCall,
  result: ToolResult,
  signal: AbortSignal,
): CallOutcome {
  if (result.judgeAgain && !signal.aborted) {
    engine.updateCall(judged.call.id, { state: 'proposed' })
    return 'done'
  }
  if (result.late && !signal.aborted) {
    const call = engine.updateCall(judged.call.id, { state: 'proposed' })
    return askLate(engine, call, result.late)
  }
  if (result.unread && !signal.aborted) {
    const { layer } = judged.decision
    const kind = judged.permission ? 'changed_since_allowed' : 'not_all_agreed'
    const decision = decidedAnew(judged.decision, 'ask', layer, { kind })
    // What the call was judged by didn't include it.
    const { unread: details, isHarmless } = result
    const lasting = 'lasting' in result && { lasting: result.lasting }
    const action = { ...(!isHarmless && { consequential: true, reversible: false }), ...lasting }
    if (result.sideEffect === 'applied') engine.updateCall(judged.call.id, { isPartlyDone: true })
    return ask(engine, { ...judged, decision }, { possible: true, action, details })
  }
  const clean = withoutSecrets(engine.redactor, result, engine.options.resultMaxChars)
  recordResult(engine, judged, clean)
  if (signal.aborted) return 'aborted'
  if (clean.interrupt) {
    const { reason, detail } = clean.interrupt
    pauseNow(engine, judged.task.id, reason, { kind: 'gave_way', reason, detail })
    return 'suspended'
  }
  return followUp(engine, judged, result)
}

/**
 * Ends a call that was proposed without knowing what the user has just written: they may want something else now, and
 * the end of a task would know nothing of it. Gives whether there is something to read.
 */
function readFirst(engine: EngineContext, call: ToolCall): boolean {
  const unread = hasUnread(engine, call.taskId)
  if (unread) settleCall(engine, call, READ_FIRST)
  return unread
}

function giveText(engine: EngineContext, call: ToolCall): void {
  if (call.resultText !== null) return
  const resultText = `${callHeader(call.id, call.state)}\nNo further detail was recorded.`
  engine.updateCall(call.id, { resultText })
}

/** What a task tool asked of the engine, now that its call is recorded. */
function followUp(engine: EngineContext, judged: JudgedCall, result: ToolResult): CallOutcome {
  const { task, call } = judged
  const control = taskControlOf(result)
  if (control && readFirst(engine, call)) return 'done'
  switch (control?.kind) {
    case 'complete': {
      const calls = engine.store.listToolCalls(task.id)
      completeTask(engine, task.id, evaluateCompletion(control, task.successCriteria, calls))
      return 'finished'
    }
    case 'ask_user': {
      const { question, options } = control
      engine.updateCall(call.id, { state: 'awaiting_answer', resultText: null })
      engine.event(task.id, 'clarification.requested', { toolCallId: call.id, question, options })
      return awaitAnswer(engine, task.id, question)
    }
    case 'delegate':
      return startDelegation(engine, judged, control)
  }
  const note = call.tool === 'task_note' && isRecord(result.data) ? result.data.note : undefined
  if (typeof note === 'string' && note) engine.event(task.id, 'agent.message', { message: note, note: true })
  return 'done'
}

function awaitAnswer(engine: EngineContext, taskId: string, question: string): 'suspended' {
  suspend(engine, taskId, 'awaiting_clarification', `Question for you: “${question}”`)
  return 'suspended'
}

/** The question as it was recorded, so that a task that was paused meanwhile can ask it again. */
function questionOf(call: ToolCall): string {
  const control = isRecord(call.resultData) ? call.resultData.control : undefined
  const question = isRecord(control) ? control.question : undefined
  return typeof question === 'string' ? question : 'a question'
}
