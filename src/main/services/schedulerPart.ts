import type { Scheduler } from '@velmora/core'
import { scheduleMethods } from '../bridge/schedules.ts'
import type { ServicePart } from './ServicePart.ts'

/** Work on timetables. */
export function schedulerPart(scheduler: Scheduler): ServicePart {
  return {
    name: 'scheduler',
    service: scheduler,
    bridge: () => scheduleMethods(scheduler),
    attach: ({ window }) => scheduler.subscribe(() => window.send({ type: 'schedules.changed' })),
    start: () => scheduler.start(),
    stop: () => scheduler.stop(),
    wake: () => scheduler.wake(),
  }
}
