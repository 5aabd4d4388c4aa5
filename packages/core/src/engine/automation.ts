import { messageOf } from '@velmora/ground'
import type { StopSource, TaskCause } from '../types/taskCause.ts'
import type { EngineContext } from './EngineContext.ts'
import { abortRunner, pauseNow } from './lifecycle.ts'
import { ACTIVE_STATES } from './states.ts'

export const AUTOMATION_SETTING = 'automation.enabled'

/** On unless it was turned off. */
export function isAutomationEnabled(engine: EngineContext): boolean {
  return !engine.halted && engine.store.getSetting(AUTOMATION_SETTING) !== false
}

/** Turning automation on resumes nothing: what the stop paused waits for the user. */
export function setAutomationEnabled(
  engine: EngineContext,
  enabled: boolean,
  reason: string,
  source: StopSource,
): void {
  if (!enabled) {
    stopAll(engine, reason, source)
    return
  }
  saveStop(engine)
  engine.store.setSetting(AUTOMATION_SETTING, true)
  engine.halted = false
  engine.emit({ type: 'automation.changed', enabled, reason })
  engine.schedule()
}

/**
 * The global stop. Work stops in memory whatever the disk does, and a write that failed is reported once it has
 * stopped.
 */
export function stopAll(engine: EngineContext, reason: string, source: StopSource): void {
  const cause: TaskCause = { kind: 'stopped', source, reason }
  engine.halted = true
  engine.unsavedStop = cause
  // Before anything is written: a locked database holds up every write for seconds.
  for (const taskId of engine.running.keys()) {
    abortRunner(engine, taskId, { kind: 'pause', reason: 'global_stop', cause })
  }
  let failure: unknown
  try {
    saveStop(engine)
  } catch (error) {
    failure = error
  }
  engine.emit({ type: 'automation.changed', enabled: false, reason })
  if (failure !== undefined) {
    throw new Error(
      `All work has stopped, but this could not be saved (${messageOf(failure)}). Automation may be on again after a restart.`,
      { cause: failure },
    )
  }
}

/**
 * Stores a stop that isn't stored yet. In one commit, which no power cut undoes: a task left in the queue would start
 * with the next turning on.
 */
export function saveStop(engine: EngineContext): void {
  const cause = engine.unsavedStop
  if (cause === undefined) return
  engine.atomic(() => {
    engine.store.setSetting(AUTOMATION_SETTING, false)
    // Of the paused tasks, those change that would go on by themselves.
    for (const { id } of engine.store.listTasks({ states: [...ACTIVE_STATES, 'paused'] })) {
      pauseNow(engine, id, 'global_stop', cause)
    }
  })
  engine.store.sync()
  engine.unsavedStop = undefined
}
