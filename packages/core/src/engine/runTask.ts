import { isDiskFault, messageOf } from '@velmora/ground'
import type { Json } from '@velmora/ground/json'
import { todayIs } from '../agent/prompt.ts'
import { DamagedDatabase } from '../store/DamagedDatabase.ts'
import type { Task } from '../types/task.ts'
import { noteCrowding } from './crowding.ts'
import type { EngineContext } from './EngineContext.ts'
import { freeze } from './freeze.ts'
import { applyAbortIntent, failTask, pauseNow, releaseLocks } from './lifecycle.ts'
import { TaskRun } from './TaskRun.ts'
import { transition } from './transition.ts'
import { WorkTime } from './WorkTime.ts'

/** One stretch of work on a queued task: until it waits, pauses or ends. */
export async function runTask(engine: EngineContext, taskId: string, signal: AbortSignal): Promise<void> {
  const task = engine.mustTask(taskId)
  if (task.state !== 'queued') return
  const agent = engine.agentFor(task)
  const model = engine.modelFor(agent)
  const readiness = model.ready()
  if (!readiness.ok) {
    const { reason: message, plain, passes } = readiness
    pauseNow(engine, taskId, 'error', { kind: 'model', message, ...(plain && { plain }) }, passes)
    return
  }
  const time = new WorkTime(engine.awake)
  try {
    begin(engine, task)
    if (task.systemPrompt === null) await freeze(engine, task, agent, model, signal)
    noteCrowding(engine, taskId, model)
    await new TaskRun(engine, taskId, model, signal, time).loop()
  } catch (error) {
    if (signal.aborted) return
    if (isDiskFault(error)) pauseNow(engine, taskId, 'error', { kind: 'not_saved' }, 'disk_full')
    else if (error instanceof DamagedDatabase) pauseNow(engine, taskId, 'error', { kind: 'damaged_database' })
    else failTask(engine, taskId, { kind: 'fault', during: 'run', detail: messageOf(error) })
  } finally {
    end(engine, taskId, signal, Math.round(time.ms))
  }
}

function begin(engine: EngineContext, task: Task): void {
  const news = newDay(engine, task)
  transition(engine, task, task.systemPrompt === null ? 'planning' : 'running', {
    ...(news && { pendingNotes: [...task.pendingNotes, news] }),
    stateReason: null,
    pauseReason: null,
    startedAt: task.startedAt ?? engine.nowIso(),
  })
}

/** The note for a task that has been told only of earlier days. */
function newDay(
  { clock, store }: EngineContext,
  { id, systemPrompt, pendingNotes }: Task,
): string | undefined {
  if (systemPrompt === null) return undefined
  const today = todayIs(clock.now())
  const note = `A new day has begun. ${today}`
  const isTold = store.listMessages(id).some(({ message }) => holds(message.content, today))
  return isTold || pendingNotes.includes(note) ? undefined : note
}

/** Each provider stores notes in a shape of its own. */
function holds(content: Json, text: string): boolean {
  if (typeof content === 'string') return content.includes(text)
  return Object.values(content ?? {}).some(part => holds(part, text))
}

function end(engine: EngineContext, taskId: string, signal: AbortSignal, durationMs: number): void {
  try {
    const { usage } = engine.mustTask(taskId)
    engine.store.updateTask(taskId, { usage: { ...usage, activeMs: usage.activeMs + durationMs } })
    if (signal.aborted) applyAbortIntent(engine, taskId)
  } finally {
    // Nobody else would free what a run held that could not be recorded.
    releaseLocks(engine, taskId)
  }
  engine.emitTask(taskId)
}
