import { PassingPauses, type Scheduler } from '@velmora/core'
import { freeDiskBytes } from '@velmora/download'
import type { ServicePart } from './ServicePart.ts'
import type { Core } from './Services.ts'

/** In bytes. No task saves so much before the next look. */
const ROOM = 100_000_000

/**
 * Tasks that were paused by a lost connection, a busy service, a full disk, a used-up day's budget or a restart go on by
 * themselves.
 */
export function passingPausesPart(
  { engine, store, modelFor, paths }: Core,
  scheduler: Pick<Scheduler, 'isDue'>,
): ServicePart {
  const pauses = new PassingPauses({
    engine,
    store,
    modelFor,
    now: () => new Date(),
    isDue: id => scheduler.isDue(id),
    hasRoom: async () => ((await freeDiskBytes(paths.userData)) ?? Number.POSITIVE_INFINITY) > ROOM,
  })
  return {
    name: 'passing pauses',
    service: pauses,
    start: () => pauses.start(),
    stop: () => pauses.stop(),
    wake: () => void pauses.wake(),
  }
}
