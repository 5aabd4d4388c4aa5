import { join } from 'node:path'
import { DiscoveryService, type ForegroundSampler, Scheduler } from '@velmora/core'
import { defaultRedactor } from '@velmora/ground'
import { createForegroundSampler, HELPER_NAME, windowsDesktopSupported } from '@velmora/windows'
import { ObservationManager } from '../observation/ObservationManager.ts'
import { agentsPart } from './agentsPart.ts'
import { checkpointPart } from './checkpointPart.ts'
import { connectionsPart } from './connectionsPart.ts'
import { discoveryPart } from './discoveryPart.ts'
import { earlierFilesPart } from './earlierFilesPart.ts'
import { observationPart } from './observationPart.ts'
import { passingPausesPart } from './passingPausesPart.ts'
import { questionPagesPart } from './questionPagesPart.ts'
import type { ServicePart } from './ServicePart.ts'
import type { Core } from './Services.ts'
import { schedulerPart } from './schedulerPart.ts'

/**
 * The services that work on the engine, without a window. They start in this order once it runs, and stop in the
 * opposite one.
 */
export function createCoreParts(core: Core): readonly ServicePart[] {
  const { store, engine, log } = core
  const scheduler = new Scheduler({ store, engine, log: message => log.info(`scheduler: ${message}`) })
  const discovery = new DiscoveryService({ store, scheduler, redactor: defaultRedactor })
  return [
    checkpointPart(core),
    agentsPart(core),
    // A scheduled task must find the tools of the connections.
    connectionsPart(core),
    schedulerPart(scheduler, log),
    passingPausesPart(core, scheduler),
    discoveryPart(core, discovery),
    questionPagesPart(core),
    earlierFilesPart(core),
    observationPart(new ObservationManager(core, discovery, foregroundSampling(core.paths))),
  ]
}

/** Only Windows tells which program is in front. */
function foregroundSampling({ toolsDir }: Core['paths']): (() => ForegroundSampler) | undefined {
  return windowsDesktopSupported() ? () => createForegroundSampler(join(toolsDir, HELPER_NAME)) : undefined
}
