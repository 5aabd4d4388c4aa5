import { PassingPauses, type Scheduler } from '@velmora/core'
import type { ServicePart } from './ServicePart.ts'
import type { Core } from './Services.ts'

/** Tasks that were paused by a lost connection, a busy service or a restart go on by themselves. */
export function passingPausesPart(
  { engine, store, modelFor }: Core,
  scheduler: Pick<Scheduler, 'isDue'>,
): ServicePart {
  const pauses = new PassingPauses({ engine, store, modelFor, isDue: id => scheduler.isDue(id) })
  return {
    name: 'passing pauses',
    service: pauses,
    start: () => pauses.start(),
    stop: () => pauses.stop(),
    wake: () => void pauses.wake(),
  }
}
