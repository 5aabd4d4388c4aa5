import type { CompletionResult, PassingReason, PauseReason, Task } from '../types/task.ts'
import type { TaskCause } from '../types/taskCause.ts'
import { because, recordedSentence } from './causeWords.ts'
import type { AbortIntent, EngineContext, Pause } from './EngineContext.ts'
import { waitingOnChild } from './family.ts'
import { hasActed } from './hasActed.ts'
import { hasEnded, isAtWork, type WaitingState } from './states.ts'
import { verificationLabel } from './taskTexts.ts'
import { transition } from './transition.ts'
import { undoneFor } from './undoneFor.ts'

const MAX_ERROR_CHARS = 2_000

/** Lets a task at work wait. One that was paused or cancelled meanwhile stays what it is. */
export function suspend(
  engine: EngineContext,
  taskId: string,
  state: WaitingState,
  reason: string | TaskCause,
): void {
  const task = engine.mustTask(taskId)
  if (!isAtWork(task.state)) return
  transition(engine, task, state, because(reason))
}

/**
 * Pauses a task and stops its run. An ended, draft or paused task is returned as it is; only one that would go on by
 * itself can be paused for good.
 */
export function pauseNow(
  engine: EngineContext,
  taskId: string,
  reason: PauseReason,
  cause: TaskCause,
  passingReason: PassingReason | null = null,
): Task {
  const task = engine.mustTask(taskId)
  const staysPaused = task.state === 'paused' && (!task.passingReason || passingReason)
  if (staysPaused || task.state === 'draft' || hasEnded(task.state)) return task
  const pausing = { reason, cause, passingReason }
  let paused: Task
  try {
    paused = pause(engine, task, pausing)
  } finally {
    // The work stops even when the pause could not be stored.
    abortRunner(engine, taskId, { kind: 'pause', ...pausing })
  }
  releaseLocks(engine, taskId)
  return paused
}

/** Moves the task. It never goes on by itself after a step that may have happened. */
export function pause(
  engine: EngineContext,
  task: Task,
  { reason: pauseReason, cause, passingReason = null }: Pause,
): Task {
  if (passingReason && isLastStepUnsure(engine, task.id)) {
    const unsure = because({ ...cause, lastStepUnsure: true })
    return transition(engine, task, 'paused', { pauseReason, ...unsure })
  }
  return transition(engine, task, 'paused', { pauseReason, passingReason, ...because(cause) })
}

/** Whether the task's last calls include one that may or may not have taken effect. */
function isLastStepUnsure({ store }: EngineContext, taskId: string): boolean {
  const calls = store.listToolCalls(taskId)
  const turn = calls.at(-1)?.messageSeq
  return calls.some(({ messageSeq, state }) => messageSeq === turn && state === 'uncertain')
}

/**
 * Stops a task's run, if it has one. What the abort means is applied when the run has ended: the first pause
 * counts, and a cancel beats every pause.
 */
export function abortRunner(engine: EngineContext, taskId: string, intent: AbortIntent): void {
  const run = engine.running.get(taskId)
  if (!run) return
  if (!run.abortIntent || intent.kind === 'cancel') run.abortIntent = intent
  run.controller.abort(new Error(intent.kind === 'cancel' ? intent.message : recordedSentence(intent.cause)))
}

/** Moves the task of an aborted run, unless whoever aborted it has done so already. */
export function applyAbortIntent(engine: EngineContext, taskId: string): void {
  const intent = engine.running.get(taskId)?.abortIntent
  const task = engine.store.getTask(taskId)
  if (!intent || !task) return
  if (intent.kind === 'cancel') {
    if (hasEnded(task.state)) return
    transition(engine, task, 'cancelled', { stateReason: intent.message, endedAt: engine.nowIso() })
  } else if (isAtWork(task.state)) {
    // A task that was resumed while its old run was still ending is queued, and stays so.
    pause(engine, task, intent)
  }
}

/** Called from inside the task's own run, which ends right after. */
export function failTask(engine: EngineContext, taskId: string, why: TaskCause): void {
  const task = engine.store.getTask(taskId)
  if (!task || hasEnded(task.state)) return
  const cause = withoutSecrets(engine, why)
  const error = recordedSentence(cause).slice(0, MAX_ERROR_CHARS)
  engine.atomic(() => {
    engine.event(taskId, 'error', { message: error })
    transition(engine, task, 'failed', { error, stateReason: error, cause, endedAt: engine.nowIso() })
  })
  releaseLocks(engine, taskId)
}

/** What others said of a failure may hold a secret, and be of any length. */
function withoutSecrets({ redactor }: EngineContext, cause: TaskCause): TaskCause {
  if (!('detail' in cause)) return redactor.redactValue(cause)
  return { ...cause, detail: redactor.redact(cause.detail).slice(0, MAX_ERROR_CHARS) }
}

/** Ends a task with the graded result of its own work. */
export function completeTask(engine: EngineContext, taskId: string, graded: CompletionResult): void {
  const task = engine.mustTask(taskId)
  const endedAt = engine.nowIso()
  // Who says that it can't be done has answered, unless it was tried.
  const isDone = hasActed(engine, taskId, { tried: graded.verification === 'failed' })
  const result: CompletionResult = isDone ? graded : { ...graded, onlyAnswered: true }
  if (result.verification === 'failed') {
    const error = result.summary.slice(0, MAX_ERROR_CHARS)
    const stateReason = 'The agent could not complete the task.'
    transition(engine, task, 'failed', { result, stateReason, error, endedAt })
  } else {
    const steps = undoneFor(engine, task)
    const why =
      steps.length > 0
        ? because(withoutSecrets(engine, { kind: 'undone', steps }))
        : { stateReason: verificationLabel(result) }
    transition(engine, task, 'completed', { result, ...why, error: null, endedAt })
  }
  const { verification: status, evidence } = result
  engine.event(taskId, 'verification', { final: true, status, evidence })
  releaseLocks(engine, taskId)
}

/** Frees everything that the task holds, and lets the tasks that wait for it try again. */
export function releaseLocks(engine: EngineContext, taskId: string): void {
  const resources = engine.locks.releaseAll(taskId)
  if (resources.length === 0) return
  engine.event(taskId, 'lock', { resources, released: true })
  requeueWaiting(engine)
}

/** Lets a task go on that has got its answer. */
export function requeue(engine: EngineContext, task: Task): void {
  transition(engine, task, 'queued', { stateReason: null })
  engine.schedule()
}

/** Whatever they wait for: a task that still can't go on waits again when its run reaches the same call. */
export function requeueWaiting(engine: EngineContext): void {
  for (const task of engine.store.listTasks({ states: ['waiting_for_resource'] })) {
    if (!waitingOnChild(engine, task)) transition(engine, task, 'queued', { stateReason: null })
  }
  engine.schedule()
}
