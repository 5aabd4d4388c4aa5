import { FOREGROUND_RESOURCE } from '../../locks/foregroundResource.ts'
import type { TaskCause } from '../../types/taskCause.ts'
import type { EngineContext } from '../EngineContext.ts'
import { requeueWaiting, suspend } from '../lifecycle.ts'
import type { JudgedCall } from './judgeCall.ts'

/** Takes the locks that the call needs. If one of them is taken, the task waits. */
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

/** Gives them back after the step. The mouse and keyboard stay with the task, which the user may see at work there. */
export function giveBack(engine: EngineContext, { task, resources }: JudgedCall): void {
  const isKept = (resource: string) => resource === FOREGROUND_RESOURCE
  for (const resource of resources.filter(isKept)) engine.locks.touch(resource, task.id)
  const free = resources.filter(each => !isKept(each) && engine.locks.release(each, task.id))
  if (free.length > 0) requeueWaiting(engine, free)
}
