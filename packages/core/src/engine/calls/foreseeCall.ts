import { stat } from 'node:fs/promises'
import { limitTime, shareBehind, withAbort } from '@velmora/ground'
import type { Sending } from '../../leaving/ReadTexts.ts'
import { asOnDisk } from '../../tools/builtin/files/asOnDisk.ts'
import type { Foresight } from '../../tools/contract.ts'
import type { Action } from '../../types/action.ts'
import type { OpenedTarget } from '../../types/approval.ts'
import type { EngineContext } from '../EngineContext.ts'
import { carriedBy } from './carriedBy.ts'
import { hiddenBefore } from './hiddenBefore.ts'
import type { JudgedCall } from './judgeCall.ts'
import { versionSeen } from './versionSeen.ts'

const MAX_WAIT_MS = 10_000

/** What lies at the paths that an action names, as far as that could be seen. */
export type Places = ReadonlyMap<string, OpenedTarget['is']>

export interface Foreseen {
  readonly foresight: Foresight
  readonly places: Places
}

/** What can be seen before the user is asked about a call, or nothing when the run was aborted meanwhile. */
export async function foreseeCall(
  engine: EngineContext,
  judged: JudgedCall,
  runSignal: AbortSignal,
): Promise<Foreseen | undefined> {
  const limit = limitTime(runSignal, MAX_WAIT_MS)
  try {
    const [foresight, places] = await Promise.all([
      // The user can decide without it.
      withAbort(foresee(engine, judged, limit.signal), limit.signal).catch(() => UNKNOWN),
      withAbort(placesOf(judged.action), limit.signal).catch(() => new Map()),
    ])
    return runSignal.aborted ? undefined : { foresight, places }
  } finally {
    limit.release()
  }
}

const UNKNOWN: Foresight = { possible: true }

async function foresee(
  engine: EngineContext,
  { task, call, tool, provider, input, grants, resources }: JudgedCall,
  signal: AbortSignal,
): Promise<Foresight> {
  // Another task's page or window would show there.
  const isTaken =
    !provider.looksBeside &&
    resources.some(resource => ![null, task.id].includes(engine.locks.owner(resource)))
  if (isTaken || !provider.foresee) return UNKNOWN
  const carries = (sent: string | Sending) => carriedBy(engine, task, sent)
  return provider.foresee(tool.name, input, {
    task,
    grants,
    carries,
    versionSeen: path => versionSeen(engine, task, path),
    hiddenBefore: () => hiddenBefore(engine, task),
    toolCallId: call.id,
    signal,
  })
}

async function placesOf({ class: kind, targets }: Action): Promise<Places> {
  const paths = targets.flatMap(target => (target.kind === 'path' ? [target.value] : []))
  const seen = paths.map(async path => {
    // Nobody has approved yet that a share is looked at.
    const isShare = (await shareBehind(path)) !== undefined
    const place = isShare ? undefined : await stat(await asOnDisk(path)).catch(() => undefined)
    if (place) return [path, place.isDirectory() ? 'folder' : 'file'] as const
    return [path, kind === 'write_local' ? 'file' : undefined] as const
  })
  return new Map(await Promise.all(seen))
}
