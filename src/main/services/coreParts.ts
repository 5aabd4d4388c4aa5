import { Scheduler } from '@velmora/core'
import { agentsPart } from './agentsPart.ts'
import { connectionsPart } from './connectionsPart.ts'
import type { Core } from './createServices.ts'
import type { ServicePart } from './ServicePart.ts'
import { schedulerPart } from './schedulerPart.ts'

/**
 * The services that work on the engine, without a window. They start in this order once it runs, and stop in the
 * opposite one.
 */
export function createCoreParts(core: Core): readonly ServicePart[] {
  const { store, engine, log } = core
  const scheduler = new Scheduler({ store, engine, log: message => log.info(`scheduler: ${message}`) })
  // A scheduled task must find the tools of the connections.
  return [agentsPart(core), connectionsPart(core), schedulerPart(scheduler)]
}
