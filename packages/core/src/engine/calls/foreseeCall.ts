import { limitTime, withAbort } from '@velmora/ground'
import type { Foresight } from '../../tools/contract.ts'
import type { EngineContext } from '../EngineContext.ts'
import { carriedBy } from './carriedBy.ts'
import type { JudgedCall } from './judgeCall.ts'

const MAX_WAIT_MS = 10_000

/** What the tool sees when it looks ahead, or nothing when the run was aborted meanwhile. */
export async function foreseeCall(
  engine: EngineContext,
  { task, call, tool, provider, input, grants, resources }: JudgedCall,
  runSignal: AbortSignal,
): Promise<Foresight | undefined> {
  // Another task's page or window would show there.
  const isTaken = resources.some(resource => ![null, task.id].includes(engine.locks.owner(resource)))
  if (isTaken || !provider.foresee) return { possible: true }
  const limit = limitTime(runSignal, MAX_WAIT_MS)
  const context = {
    task,
    grants,
    carries: (address: string) => carriedBy(engine, task, address),
    toolCallId: call.id,
    signal: limit.signal,
  }
  try {
    return await withAbort(provider.foresee(tool.name, input, context), limit.signal)
  } catch {
    // The user can decide without it.
    return runSignal.aborted ? undefined : { possible: true }
  } finally {
    limit.release()
  }
}
