import { limitTime, messageOf, withAbort } from '@velmora/ground'
import { ApprovalService } from '../../approvals/ApprovalService.ts'
import type { Sending } from '../../leaving/ReadTexts.ts'
import { FOREGROUND_RESOURCE } from '../../locks/foregroundResource.ts'
import type { ToolResult } from '../../tools/contract.ts'
import { failure } from '../../tools/failure.ts'
import type { ToolCall } from '../../types/toolCall.ts'
import type { EngineContext } from '../EngineContext.ts'
import { withOwnPlace } from '../ownPlace.ts'
import { taskRoom } from '../taskRoom.ts'
import { CUT_WHILE_TRIED, stopped } from './callEndings.ts'
import { carriedBy } from './carriedBy.ts'
import { settleCall } from './finishCall.ts'
import { finishTools } from './finishTools.ts'
import { hiddenBefore } from './hiddenBefore.ts'
import type { JudgedCall } from './judgeCall.ts'
import { giveBack } from './takeResources.ts'
import { versionSeen } from './versionSeen.ts'

/** However often a tool shows that it is at work. */
const LONGEST_MS = 3_600_000

/** Runs the tool and gives its result, or nothing when the run was aborted and the call ended as stopped. */
export async function executeCall(
  engine: EngineContext,
  judged: JudgedCall,
  runSignal: AbortSignal,
): Promise<ToolResult | undefined> {
  const { task, agent, call, tool, provider, input, resources, action, permission, decision } = judged
  if (resources.includes(FOREGROUND_RESOURCE)) engine.executingForeground.add(task.id)
  const limit = limitTime(runSignal, tool.timeoutMs)
  const begunAt = engine.awake.now()
  let hasBegun = false
  let isOver = false
  let isCutWhileTried = false
  const approval = call.approvalId === null ? null : engine.store.getApproval(call.approvalId)
  const approved = ApprovalService.authorises(approval, call.id, action) ? approval : null
  const grants = approved || permission ? withOwnPlace(judged.grants, action) : judged.grants
  const stop = new AbortController()
  if (tool.mayTakeHours) engine.stops.set(call.id, stop)
  const context = {
    task,
    agent,
    grants,
    carries: (sent: string | Sending) => carriedBy(engine, task, sent, call),
    toolCallId: call.id,
    ...(approved && { approved }),
    ...(permission && !approved && { permitted: permission }),
    ...(decision.cause?.kind === 'new_texts' && !approved && { newTextsIn: decision.cause.folder }),
    idempotencyKey: call.idempotencyKey,
    signal: limit.signal,
    stopped: stop.signal,
    finish: () => finishTools(engine, task.id, limit.signal),
    versionSeen: (path: string) => versionSeen(engine, task, path),
    hiddenBefore: () => hiddenBefore(engine, task),
    room: () => taskRoom(engine, engine.modelFor(agent), task),
    takesEffect: () => {
      if (isCutWhileTried) throw new Error('Velmora ends, so nothing more goes out for this step.')
      if (isOver || !engine.mustCall(call.id).isOnlyTried) return
      engine.updateCall(call.id, { isOnlyTried: false })
      engine.store.sync()
    },
    isAtWork: () => limit.extend(LONGEST_MS - (engine.awake.now() - begunAt)),
    log: (message: string) => {
      if (isOver) return
      try {
        engine.event(task.id, 'note', { toolCallId: call.id, message })
      } catch {
        // The disk may be full. What the tool has done is done, so its result must not become a failure.
      }
    },
  }
  try {
    // After a power cut the action would be done again, unless the disk tells that it began.
    if (!tool.readOnly) engine.store.sync()
    runSignal.throwIfAborted()
    hasBegun = true
    const result = await withAbort(provider.execute(tool.name, input, context), limit.signal)
    // A faulty tool must not end the run: nothing would tell the user or the model why.
    if (!Array.isArray(result?.content)) throw new Error('The tool gave no result.')
    return result
  } catch (error) {
    if (runSignal.aborted) {
      // Where Velmora ends, its task goes on by itself after the next start.
      isCutWhileTried = !engine.started && engine.mustCall(call.id).isOnlyTried === true
      settleCall(engine, call, isCutWhileTried ? CUT_WHILE_TRIED : stopped(tool.readOnly || !hasBegun))
      return undefined
    }
    const took = Math.max(tool.timeoutMs, engine.awake.now() - begunAt)
    const timedOut = `Timed out after ${Math.round(took / 1000)} seconds.`
    return failure(
      limit.signal.aborted ? timedOut : engine.redactor.redact(messageOf(error)),
      tool.readOnly || !hasBegun ? 'none' : 'unknown',
    )
  } finally {
    isOver = true
    limit.release()
    engine.stops.delete(call.id)
    engine.executingForeground.delete(task.id)
    giveBack(engine, judged)
  }
}

/** From here on the call may take effect, whatever happens to this process, unless it is only tried. */
export function markStarted(engine: EngineContext, judged: JudgedCall): void {
  const { task, call, tool, action, resources } = judged
  const isUnasked = call.approvalId === null && !action.consequential
  const isOnlyTried = tool.triesFirst === true && isUnasked && !letsOutLate(engine, call)
  engine.updateCall(call.id, {
    state: 'executing',
    attempt: call.attempt + 1,
    startedAt: engine.nowIso(),
    ...((isOnlyTried || call.isOnlyTried) && { isOnlyTried }),
  })
  engine.event(task.id, 'tool.started', {
    toolCallId: call.id,
    tool: call.tool,
    summary: action.summary,
    foreground: resources.includes(FOREGROUND_RESOURCE),
  })
}

/** Whether the user agreed to what came late before this call, which is done only now. */
function letsOutLate({ store }: EngineContext, { id, taskId }: ToolCall): boolean {
  const approved = store.listApprovals({ states: ['approved'], taskId })
  return approved.some(({ toolCallId, late }) => toolCallId === id && late !== undefined)
}
