import { Deferred, withAbort } from '@velmora/ground'
import { FOREGROUND_RESOURCE } from '../../locks/foregroundResource.ts'
import type { TaskCause } from '../../types/taskCause.ts'
import type { EngineContext } from '../EngineContext.ts'
import { suspend } from '../lifecycle.ts'
import type { JudgedCall } from './judgeCall.ts'

/**
 * Takes the locks that the call needs. If one of them is taken, the task waits, unless another task has it only for the step that
 * it is at: that is over soon.
 */
export function takeResources(engine: EngineContext, judged: JudgedCall): 'taken' | 'soon' | 'suspended' {
  const { task, call, resources } = judged
  const wait = (reason: string | TaskCause) => {
    engine.updateCall(call.id, { state: 'waiting_for_resource' })
    suspend(engine, task.id, 'waiting_for_resource', reason)
    return 'suspended' as const
  }
  if (resources.includes(FOREGROUND_RESOURCE) && !engine.desktop.available) {
    return wait(`Waiting for the desktop: ${engine.desktop.reason}`)
  }
  const lock = engine.locks.tryAcquire(resources, task.id)
  if (lock.ok) return 'taken'
  if (lock.resource !== FOREGROUND_RESOURCE && engine.running.has(lock.heldBy)) return 'soon'
  const holder = engine.store.getTask(lock.heldBy)?.title ?? lock.heldBy
  return wait({ kind: 'resource', resource: lock.resource, holder })
}

/** Ends once nobody else has any of them. */
export async function untilFree(
  { locks }: EngineContext,
  { task, resources }: JudgedCall,
  signal: AbortSignal,
): Promise<void> {
  const isFree = () => resources.every(each => [null, task.id].includes(locks.owner(each)))
  if (signal.aborted || isFree()) return
  const free = new Deferred<void>()
  const stop = locks.onChange(() => isFree() && free.resolve())
  await withAbort(free.promise, signal).catch(() => {})
  stop()
}

/** Gives them back after the step. The mouse and keyboard stay with the task, which the user may see at work there. */
export function giveBack({ locks }: EngineContext, { task, resources }: JudgedCall): void {
  for (const resource of resources) {
    if (resource === FOREGROUND_RESOURCE) locks.touch(resource, task.id)
    else locks.release(resource, task.id)
  }
}
