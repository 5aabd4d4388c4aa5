import { holdsPictures, withPictures } from '../agent/latestPictures.ts'
import type { Task, TaskState } from '../types/task.ts'
import { endingText } from './calls/callEndings.ts'
import { settleLeftExecuting } from './calls/finishCall.ts'
import { withdrawApproval } from './calls/withdrawApproval.ts'
import { because } from './causeWords.ts'
import type { EngineContext } from './EngineContext.ts'
import { agentName, parentOf, pendingChild } from './family.ts'
import { canMove, hasEnded, isAtWork, OPEN_CALL_STATES } from './states.ts'
import { waitingForChild } from './taskTexts.ts'

/** What each model request of a task began with. It is much the same in all tasks, and by far the most of their records. */
const NO_BEGINNING = { systemPrompt: null, toolSpecs: [] } as const

/**
 * The only way in which a task's state changes: stored first, then announced, then told to a waiting parent. All of
 * it or nothing, so that no parent waits for a task that has ended.
 */
export function transition(
  engine: EngineContext,
  task: Task,
  state: TaskState,
  patch: Partial<Omit<Task, 'id' | 'state'>> = {},
): Task {
  if (!canMove(task.state, state)) throw new Error(`Invalid task transition ${task.state} → ${state}.`)
  return engine.atomic(() => {
    if (hasEnded(state)) {
      dropImages(engine, task.id)
      dropStoredPictures(engine, task.id)
      cancelOpenCalls(engine, task, state)
    }
    const hasComeThrough = task.wasCutOff && isAtWork(task.state) && !isAtWork(state)
    const given = {
      passingReason: null,
      ...('stateReason' in patch && { cause: null }),
      ...(hasComeThrough && { wasCutOff: false }),
      ...(hasEnded(state) && NO_BEGINNING),
      ...patch,
    }
    const moved = engine.store.updateTask(task.id, { ...given, state })
    if (state !== task.state || 'stateReason' in patch) {
      const { stateReason: reason, cause, pauseReason, passingReason } = moved
      engine.event(task.id, 'task.state', {
        from: task.state,
        to: state,
        reason,
        pauseReason,
        ...(passingReason && { passingReason }),
        ...(cause && { cause }),
      })
    }
    engine.emit({ type: 'task.updated', task: moved })
    if (state !== task.state) onChildChanged(engine, moved)
    return moved
  })
}

/** Wakes a parent that waits for this task when it has ended, and else tells the user what it waits for now. */
function onChildChanged(engine: EngineContext, child: Task): void {
  const parent = parentOf(engine, child)
  if (parent?.state !== 'waiting_for_resource' || pendingChild(engine, parent)?.id !== child.id) return
  if (hasEnded(child.state)) {
    transition(engine, parent, 'queued', { stateReason: null })
    setImmediate(() => engine.schedule())
  } else {
    const waiting = engine.updateTask(parent.id, because(waitingForChild(child, agentName(engine, child))))
    onChildChanged(engine, waiting)
  }
}

function dropImages(engine: EngineContext, taskId: string): void {
  for (const images of [engine.resultImages, engine.foreseenPictures]) {
    for (const [callId, held] of images) if (held.taskId === taskId) images.delete(callId)
  }
}

/** They are by far the most of what a task stores, and nobody goes on with its conversation. */
function dropStoredPictures({ store }: EngineContext, taskId: string): void {
  for (const { seq, message } of store.listMessages(taskId)) {
    if (holdsPictures(message.content))
      store.replaceMessage(taskId, seq, withPictures(message.content, false))
  }
}

function cancelOpenCalls(engine: EngineContext, { id: taskId, rootId }: Task, ended: TaskState): void {
  // The run of a cancelled task ends what is executing when it sees the abort.
  const isRunning = ended === 'cancelled' && engine.running.has(taskId)
  for (const call of engine.store.findToolCallsByState(OPEN_CALL_STATES, rootId)) {
    const { id, state } = call
    if (call.taskId !== taskId) continue
    if (state === 'executing') {
      if (!isRunning) settleLeftExecuting(engine, call)
      continue
    }
    withdrawApproval(engine, call)
    const body = `The task ${ended === 'cancelled' ? 'was cancelled' : 'had ended'} before this ran.`
    engine.updateCall(id, {
      state: 'cancelled',
      resultText: endingText(id, { status: 'cancelled', body }),
      endedAt: engine.nowIso(),
    })
  }
}
