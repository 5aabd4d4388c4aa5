import { FOREGROUND_RESOURCE } from '../locks/foregroundResource.ts'
import type { Approval } from '../types/approval.ts'
import { saveStop } from './automation.ts'
import { givenUpByPage } from './calls/callEndings.ts'
import { settleLeftExecuting } from './calls/finishCall.ts'
import { takeBack } from './calls/takeBack.ts'
import type { EngineContext } from './EngineContext.ts'
import { pauseNow, requeueWaiting } from './lifecycle.ts'

export function housekeeping(engine: EngineContext, isClockNew = false): void {
  engine.awake.now()
  saveStop(engine)
  if (!isClockNew) expireApprovals(engine)
  releaseIdleForeground(engine)
  pauseLostTasks(engine)
  wakeForgottenTasks(engine)
  lookAfterQuestions(engine)
}

/** The call asks anew when its task is resumed. No task is left waiting for an approval that has expired. */
export function expireApprovals(engine: EngineContext): void {
  engine.atomic(() => {
    for (const approval of engine.approvals.expireDue()) {
      engine.emit({ type: 'approval.updated', approval })
      if (engine.store.getTask(approval.taskId)?.state !== 'awaiting_approval') continue
      pauseNow(engine, approval.taskId, 'approval_expired', { kind: 'approval_expired' })
    }
  })
}

/** Takes the mouse and keyboard from a task that holds them without using them. Its run goes on. */
function releaseIdleForeground(engine: EngineContext): void {
  const holder = engine.locks.holder(FOREGROUND_RESOURCE)
  if (!holder || engine.executingForeground.has(holder.ownerTaskId)) return
  // Either way, since the clock may have been set back.
  if (Math.abs(Date.now() - holder.lastUsedAt) <= engine.options.foregroundIdleReleaseMs) return
  engine.locks.release(FOREGROUND_RESOURCE, holder.ownerTaskId)
  engine.event(holder.ownerTaskId, 'lock', {
    resource: FOREGROUND_RESOURCE,
    released: true,
    reason: 'idle',
  })
  requeueWaiting(engine)
}

/** A run whose end could not be stored, as on a full disk, leaves its task looking as if it were still at work. */
function pauseLostTasks(engine: EngineContext): void {
  for (const call of engine.store.findToolCallsByState(['executing'])) {
    if (!engine.running.has(call.taskId)) settleLeftExecuting(engine, call)
  }
  for (const { id } of engine.store.listTasks({ states: ['planning', 'running'] })) {
    if (engine.running.has(id)) continue
    pauseNow(engine, id, 'error', { kind: 'not_saved' }, 'disk_full')
  }
}

/** What a task waits for is held by another one at work. Without any, what should have woken it could not be stored. */
function wakeForgottenTasks(engine: EngineContext): void {
  if (engine.running.size === 0 && engine.desktop.available) requeueWaiting(engine)
}

/** What the user decides on stays there as long as they can decide, and where it is gone, they needn't. */
function lookAfterQuestions(engine: EngineContext): void {
  const { store, registry } = engine
  const awaited = store.listApprovals({ states: ['pending'] })
  const providerOf = ({ action }: Approval) => registry.resolve(action.tool)?.provider
  for (const provider of new Set(awaited.map(providerOf))) provider?.stayReady?.()
  for (const approval of awaited) {
    const { taskId, toolCallId } = approval
    if (providerOf(approval)?.takeBack?.(taskId, toolCallId))
      engine.atomic(() => takeBack(engine, approval, givenUpByPage))
  }
}
