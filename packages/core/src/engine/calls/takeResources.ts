import { FOREGROUND_RESOURCE } from '../../locks/foregroundResource.ts'
import type { TaskCause } from '../../types/taskCause.ts'
import type { EngineContext } from '../EngineContext.ts'
import { suspend } from '../lifecycle.ts'
import type { JudgedCall } from './judgeCall.ts'

/** Takes the locks that the call needs, which the task then keeps. If one of them is taken, the task waits. */
export function takeResources(engine: EngineContext, judged: JudgedCall): boolean {
  const { task, call, resources } = judged
  const wait = (reason: string | TaskCause) => {
    engine.updateCall(call.id, { state: 'waiting_for_resource' })
    suspend(engine, task.id, 'waiting_for_resource', reason)
    return false
  }
  if (resources.includes(FOREGROUND_RESOURCE) && !engine.desktop.available) {
    return wait(`Waiting for the desktop: ${engine.desktop.reason}`)
  }
  const lock = engine.locks.tryAcquire(resources, task.id)
  if (lock.ok) return true
  const holder = engine.store.getTask(lock.heldBy)?.title ?? lock.heldBy
  return wait({ kind: 'resource', resource: lock.resource, holder })
}
