import { CUT_WHILE_TRIED, closedByRestart, cutByRestart, endedCall } from './calls/callEndings.ts'
import { takeBack } from './calls/takeBack.ts'
import { because } from './causeWords.ts'
import type { EngineContext } from './EngineContext.ts'
import { pause, requeueWaiting } from './lifecycle.ts'
import { transition } from './transition.ts'

const ONCE = { cause: { kind: 'restarted' }, passingReason: 'restart' } as const

/** The task's own work may be what ends Velmora, and would end it again after each start. */
const TWICE = { cause: { kind: 'ended_twice' } } as const

/**
 * Settles what the last process left half done, before anything runs. Tasks that were at work are paused, and wait for
 * the user only when a step may have taken effect; those that waited for a lock, which no longer exists, are queued.
 */
export function recover(engine: EngineContext): void {
  const uncertain = settleExecutingCalls(engine)
  withdrawLapsed(engine)
  for (const task of engine.store.listTasks({ states: ['planning', 'running'] })) {
    if (uncertain.has(task.id)) {
      transition(engine, task, 'paused', {
        pauseReason: 'recovery_needed',
        ...because({ kind: 'step_cut_off' }),
      })
    } else {
      pause(engine, task, { reason: 'app_restarted', ...(task.wasCutOff ? TWICE : ONCE) })
      engine.updateTask(task.id, { wasCutOff: true })
    }
  }
  requeueWaiting(engine)
}

/** Takes back the questions about what ended with the last process. */
function withdrawLapsed(engine: EngineContext): void {
  for (const approval of engine.store.listApprovals({ states: ['pending'] })) {
    if (approval.lapses) takeBack(engine, approval, closedByRestart)
  }
}

/** Gives the tasks of which a call may or may not have taken effect. */
function settleExecutingCalls(engine: EngineContext): ReadonlySet<string> {
  const uncertain = new Set<string>()
  const endedAt = engine.nowIso()
  for (const call of engine.store.findToolCallsByState(['executing'])) {
    // The tools of connections are attached later, so what they do is not known here.
    const isReading = engine.registry.resolve(call.tool)?.tool.readOnly === true
    const ending = call.isOnlyTried ? CUT_WHILE_TRIED : cutByRestart(isReading)
    engine.updateCall(call.id, endedCall(call.id, ending, endedAt))
    if (ending.state === 'uncertain') uncertain.add(call.taskId)
  }
  return uncertain
}
