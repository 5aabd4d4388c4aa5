import type { LateDeed } from '../../tools/contract.ts'
import type { EngineContext } from '../EngineContext.ts'

/** Waits for what a task's steps have put off. Gives what the user is to be asked about first, or what never happened. */
export async function finishTools(
  { registry }: EngineContext,
  taskId: string,
  signal: AbortSignal,
): Promise<string | LateDeed | undefined> {
  const left = await Promise.all(registry.providers().map(each => each.finish?.(taskId, signal)))
  const late = left.find(each => typeof each === 'object')
  return late ?? (left.filter(Boolean).join(' ') || undefined)
}
