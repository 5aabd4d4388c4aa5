import { budgetWith } from '../budget/ownModelBudget.ts'
import type { Task } from '../types/task.ts'
import type { TaskCause } from '../types/taskCause.ts'
import { isAutomationEnabled } from './automation.ts'
import type { EngineContext } from './EngineContext.ts'
import { childrenOf, standsStill, subtreeCostUsd } from './family.ts'
import { furtherBudget } from './furtherBudget.ts'
import { abortRunner, pauseNow, releaseLocks } from './lifecycle.ts'
import { hasEnded } from './states.ts'
import { resumeNote } from './taskTexts.ts'
import { transition } from './transition.ts'
import { hasToBeChecked } from './whyPaused.ts'

export function startTask(engine: EngineContext, taskId: string): Task {
  const task = engine.mustTask(taskId)
  if (task.state !== 'draft') throw new Error('Only a draft task can be started.')
  transition(engine, task, 'queued', { stateReason: null })
  engine.schedule()
  return engine.mustTask(taskId)
}

/** Pauses what the task delegated first, so that no child's end wakes it. */
export function pauseTask(
  engine: EngineContext,
  taskId: string,
  cause: TaskCause = { kind: 'paused_by_user' },
): Task {
  const task = engine.mustTask(taskId)
  if (hasEnded(task.state)) throw new Error(`The task is already ${task.state}.`)
  if (task.state === 'draft') throw new Error('A draft task is not running.')
  for (const child of childrenOf(engine, taskId)) {
    if (!hasEnded(child.state) && child.state !== 'draft') pauseTask(engine, child.id, cause)
  }
  return pauseNow(engine, taskId, 'user', cause)
}

/** Takes up a paused task and what it delegated, as the user wishes: also one that has reached a limit. */
export function resumeTask(engine: EngineContext, taskId: string): Task {
  const { cause } = engine.mustTask(taskId)
  if (cause?.kind === 'specialist_paused' && cause.isToCheck) {
    throw new Error(
      `Check the last step of ${cause.agentName} first: open its own task, and resume it there.`,
    )
  }
  return takeUp(engine, taskId, true)
}

function takeUp(engine: EngineContext, taskId: string, isWished: boolean): Task {
  const { state } = engine.mustTask(taskId)
  if (state !== 'paused' && state !== 'waiting_for_resource') {
    throw new Error(`A ${state} task cannot be resumed.`)
  }
  if (!isAutomationEnabled(engine)) {
    throw new Error('Automation is turned off. Turn it back on before resuming tasks.')
  }
  for (const child of childrenOf(engine, taskId)) {
    const waitsForUser = hasToBeChecked(child) || (child.pauseReason === 'budget' && !isWished)
    const isPaused = child.state === 'paused' && !waitsForUser
    // One that waits may wait for a paused task that it delegated itself.
    if (isPaused || child.state === 'waiting_for_resource') takeUp(engine, child.id, isWished)
  }
  const task = engine.mustTask(taskId)
  // Nobody resumed it, and nothing has to change in how it works.
  const note = task.passingReason === 'daily_budget' ? undefined : resumeNote(task.pauseReason)
  transition(engine, task, 'queued', {
    stateReason: null,
    pauseReason: null,
    ...(note && { pendingNotes: [...task.pendingNotes, note] }),
    ...(task.pauseReason === 'budget' && { budget: budgetToGoOn(engine, task) }),
  })
  engine.schedule()
  return engine.mustTask(taskId)
}

/** Takes up a task once what paused it has passed. One that waits for the user stays as it is. */
export function goOn(engine: EngineContext, taskId: string): void {
  const task = engine.store.getTask(taskId)
  if (engine.started && isAutomationEnabled(engine) && task?.passingReason) takeUp(engine, taskId, false)
}

/** Cancels a task and everything that it delegated. An ended task is returned as it is. */
export function cancelTask(engine: EngineContext, taskId: string, message = 'Cancelled by you.'): Task {
  const task = engine.mustTask(taskId)
  if (hasEnded(task.state)) return task
  const family = withDelegated(engine, task)
  // Before anything is written, so that the work stops even when the cancel can't be stored.
  for (const { id } of family) abortRunner(engine, id, { kind: 'cancel', message })
  // In one commit: after a crash, no delegated task may go on for one that was cancelled.
  engine.atomic(() => {
    // The delegating task first: the end of a child would queue a parent that still waits for it.
    for (const member of family)
      transition(engine, member, 'cancelled', { stateReason: message, endedAt: engine.nowIso() })
  })
  for (const { id } of family) releaseLocks(engine, id)
  engine.schedule()
  return engine.mustTask(taskId)
}

/** Cancels a task that only a resume would get going again. Gives whether it was one. */
export function cancelIfPaused(engine: EngineContext, taskId: string, message: string): boolean {
  const isPaused = standsStill(engine, engine.mustTask(taskId))
  if (isPaused) cancelTask(engine, taskId, message)
  return isPaused
}

/** Without those that have ended, and what these delegated has ended, too. */
function withDelegated(engine: EngineContext, task: Task): Task[] {
  if (hasEnded(task.state)) return []
  return [task, ...childrenOf(engine, task.id).flatMap(child => withDelegated(engine, child))]
}

function budgetToGoOn(engine: EngineContext, task: Task): Task['budget'] {
  const used = { ...task.usage, costUsd: subtreeCostUsd(engine, task) }
  const agent = engine.agentFor(task)
  const model = engine.modelFor(agent)
  const [own, perRun] = [task.budget, agent.budget] as const
  return furtherBudget(budgetWith(model, agent.id, own), used, budgetWith(model, agent.id, perRun))
}
