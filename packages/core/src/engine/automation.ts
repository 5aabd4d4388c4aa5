import { messageOf } from '@velmora/ground'
import type { EngineContext } from './EngineContext.ts'
import { abortRunner, pauseNow } from './lifecycle.ts'
import { ACTIVE_STATES } from './states.ts'

export const AUTOMATION_SETTING = 'automation.enabled'

/** On unless it was turned off. */
export function isAutomationEnabled(engine: EngineContext): boolean {
  return !engine.halted && engine.store.getSetting(AUTOMATION_SETTING) !== false
}

/** Turning automation on resumes nothing: what the stop paused waits for the user. */
export function setAutomationEnabled(engine: EngineContext, enabled: boolean, reason: string): void {
  if (!enabled) {
    stopAll(engine, reason)
    return
  }
  engine.store.setSetting(AUTOMATION_SETTING, true)
  engine.halted = false
  engine.emit({ type: 'automation.changed', enabled, reason })
  engine.schedule()
}

/**
 * The global stop. Work stops in memory whatever the disk does, and a write that failed is reported once it has
 * stopped.
 */
export function stopAll(engine: EngineContext, reason: string): void {
  const message = `Stopped: ${reason}`
  const failures: unknown[] = []
  const attempt = (step: () => void) => {
    try {
      step()
    } catch (error) {
      failures.push(error)
    }
  }
  engine.halted = true
  // Before anything is written: a locked database holds up every write for seconds.
  for (const taskId of engine.running.keys()) {
    abortRunner(engine, taskId, { kind: 'pause', reason: 'global_stop', message })
  }
  attempt(() => engine.store.setSetting(AUTOMATION_SETTING, false))
  attempt(() => {
    for (const task of engine.store.listTasks({ states: ACTIVE_STATES })) {
      attempt(() => pauseNow(engine, task.id, 'global_stop', message))
    }
  })
  engine.emit({ type: 'automation.changed', enabled: false, reason })
  if (failures.length > 0) {
    const why = messageOf(failures[0])
    throw new Error(
      `All work has stopped, but this could not be saved (${why}). Automation may be on again after a restart.`,
      { cause: failures[0] },
    )
  }
}
