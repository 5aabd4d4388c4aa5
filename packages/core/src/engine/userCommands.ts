import type { Task } from '../types/task.ts'
import { isAutomationEnabled } from './automation.ts'
import type { EngineContext } from './EngineContext.ts'
import { childrenOf, subtreeCostUsd } from './family.ts'
import { furtherBudget } from './furtherBudget.ts'
import { abortRunner, pauseNow, releaseLocks } from './lifecycle.ts'
import { hasEnded } from './states.ts'
import { resumeNote } from './taskTexts.ts'
import { transition } from './transition.ts'

export function startTask(engine: EngineContext, taskId: string): Task {
  const task = engine.mustTask(taskId)
  if (task.state !== 'draft') throw new Error('Only a draft task can be started.')
  transition(engine, task, 'queued', { stateReason: null })
  engine.schedule()
  return engine.mustTask(taskId)
}

/** Pauses what the task delegated first, so that no child's end wakes it. */
export function pauseTask(engine: EngineContext, taskId: string): Task {
  const task = engine.mustTask(taskId)
  if (hasEnded(task.state)) throw new Error(`The task is already ${task.state}.`)
  if (task.state === 'paused') return task
  if (task.state === 'draft') throw new Error('A draft task is not running.')
  for (const child of childrenOf(engine, taskId)) {
    if (!hasEnded(child.state) && child.state !== 'paused' && child.state !== 'draft') {
      pauseTask(engine, child.id)
    }
  }
  return pauseNow(engine, taskId, 'user', 'Paused by you.')
}

/** Takes up a paused task and what it delegated. Children that wait for a decision of their own stay paused. */
export function resumeTask(engine: EngineContext, taskId: string): Task {
  const { state } = engine.mustTask(taskId)
  if (state !== 'paused' && state !== 'waiting_for_resource') {
    throw new Error(`A ${state} task cannot be resumed.`)
  }
  if (!isAutomationEnabled(engine)) {
    throw new Error('Automation is turned off. Turn it back on before resuming tasks.')
  }
  for (const child of childrenOf(engine, taskId)) {
    const waitsForUser = child.pauseReason === 'budget' || child.pauseReason === 'recovery_needed'
    if (child.state === 'paused' && !waitsForUser) resumeTask(engine, child.id)
  }
  const task = engine.mustTask(taskId)
  const note = resumeNote(task.pauseReason)
  transition(engine, task, 'queued', {
    stateReason: null,
    pauseReason: null,
    ...(note && { pendingNotes: [...task.pendingNotes, note] }),
    ...(task.pauseReason === 'budget' && { budget: budgetToGoOn(engine, task) }),
  })
  engine.schedule()
  return engine.mustTask(taskId)
}

/** Cancels a task and everything that it delegated. An ended task is returned as it is. */
export function cancelTask(engine: EngineContext, taskId: string): Task {
  const task = engine.mustTask(taskId)
  if (hasEnded(task.state)) return task
  const message = 'Cancelled by you.'
  try {
    // Before the children: the end of a child would queue a parent that still waits for it.
    transition(engine, task, 'cancelled', { stateReason: message, endedAt: engine.nowIso() })
  } finally {
    // The work stops even when the cancel could not be stored.
    abortRunner(engine, taskId, { kind: 'cancel', message })
  }
  releaseLocks(engine, taskId)
  for (const child of childrenOf(engine, taskId)) cancelTask(engine, child.id)
  engine.schedule()
  return engine.mustTask(taskId)
}

function budgetToGoOn(engine: EngineContext, task: Task): Task['budget'] {
  const used = { ...task.usage, costUsd: subtreeCostUsd(engine, task) }
  return furtherBudget(task.budget, used, engine.agentFor(task).budget)
}
